// One open mini app, from the tap to the running page: may the user open it, is it on the phone, is it still the one that the computer has.
import { createStore, type StoreApi } from 'zustand/vanilla';
import { abortError, messageOf } from '../../../lib/coded-error';
import { startJob } from '../../../lib/job';
import type { JsonRecord } from '../../../lib/json';
import type { SelectionEntry, WebPageControl } from '../../platform/web-page/port';
import type { ExtItem } from '../control-plane/clients/model/mini-app-records';
import { resolveTransportCapabilities } from '../control-plane/connection/model/transport-capabilities';
import type { Core, Reading } from '../control-plane/runtime/core';
import type { Ask } from '../control-plane/runtime/services';
import { createAppAccess } from './app-access';
import { createAppInStep } from './app-in-step';
import { type AppPage, createAppPage } from './app-page';
import { createAppRoad } from './app-road';
import { type BehindBridge, createBridge } from './bridge/create-bridge';
import type { AppKnown } from './model/app-screen';
import { humanizeError } from './model/failure-words';
import { installedPluginMetadata, type PackageRecord } from './model/package-record';
import type { InstalledPackage } from './packages';

/** What is drawn of an open app. */
export interface AppFacts extends Omit<AppKnown, 'hasPage'> {
  /** Where its page lies; null while there is none. */
  readonly origin: string | null;
  readonly about: ExtItem | null;
  /** The page that it reported last. */
  readonly pageId: string | null;
  /** Its place among the app's main pages; a detail page leaves it where it was. */
  readonly tab: number;
  /** It can call nobody, and no way was found. */
  readonly lacksRoad: boolean;
  readonly selectionMenu: readonly SelectionEntry[];
}

export interface OpenApp {
  readonly facts: StoreApi<AppFacts>;
  attach(page: WebPageControl | null): void;
  hear(text: string): void;
  /** The page goes back. Where there is none, or it has nowhere to go, the app is left. */
  goBack(): void;
  retryAccess(): void;
  retryRoad(): void;
  setKeyboard(height: number): void;
  pickSelectionEntry(key: string): void;
  /** The page could not be loaded. */
  failed(code: number | undefined, description: string): void;
}

/** What the list of open apps tells each of them. */
interface Told {
  /** What the phone has of the app is known; its page loads, if it has one. */
  readonly started: Promise<void>;
  cameToFront(): void;
  wentBehind(): void;
  mailCame(): void;
  hearEvent(type: string, data: JsonRecord): void;
  themeChanged(): void;
  close(): void;
}

export type Neighbours = BehindBridge & Ask<'computer' | 'direct' | 'packages' | 'appMail'>;

const first: AppFacts = {
  isGone: false,
  access: { status: 'asking' },
  failure: null,
  origin: null,
  about: null,
  pageId: null,
  tab: 0,
  lacksRoad: false,
  selectionMenu: [],
};

export const mainPages = (about: ExtItem | null) => (about?.mobilePages ?? []).filter(({ kind }) => kind !== 'detail');

export function createOpenApp(core: Core, ask: Neighbours, id: string): OpenApp & Told {
  const { deps, log, read } = core;
  const { appViews, diagnostics, storage } = deps;
  const { appState } = deps.platform;
  const pool = appViews.getState;
  const owner = pool().owner ?? '';
  const facts = createStore<AppFacts>(() => first);
  const { getState: known, setState: note } = facts;

  let page: AppPage | undefined;
  let installed: InstalledPackage | null = null;
  /** What the market has said of it last. */
  let marketVisibility: PackageRecord['visibility'];
  const end = new AbortController();
  const isOver = () => end.signal.aborted;
  /** Ends when the computer no longer has the app. Should it come back, that is another life. */
  let life = new AbortController();
  /** The last coming to the front after which the phone knew that this is the right page. */
  let settled = -1;
  /** Its user is at work in a page that was the right one when it came to the front. */
  let isInUse = false;

  const isInFront = () => !isOver() && pool().activeId === id;
  const isSeen = () => isInFront() && appState.current() === 'active';
  /** Until then its page is covered: what a link marks there would be gone before anybody sees it. */
  const isAllowed = () => known().access.status === 'allowed';
  const isConnected = () => read().connectionState === 'connected' && read().runtimeConfig.deviceId.trim() !== '';
  /** As far as the phone has heard; the computer is asked all the same. */
  const isMissing = () => read().computerApps?.some((one) => one.id === id) === false;

  const working = (): Reading => {
    const own = life;
    return { ...startJob(() => life === own && !isOver(), 'app_not_installed'), signal: own.signal };
  };
  const endLife = () => {
    life.abort(abortError('app_not_installed'));
    life = new AbortController();
  };

  const noteUse = () => {
    if (isInFront() && known().origin !== null) storage.recordRecentApp(id).catch(() => undefined);
  };

  /** The computer says what the app is. Who may open it may depend on that. */
  const meet = (about: ExtItem) => {
    const before = known().about;
    note({ about });
    if (before !== null && (before.source !== about.source || before.stage !== about.stage) && isSeen()) void access.check();
  };

  /** The market may answer while the package is still on its way. */
  const keepVisibility = () => {
    if (installed === null || marketVisibility === undefined || installed.record.visibility === marketVisibility) return;
    installed = { ...installed, record: { ...installed.record, visibility: marketVisibility } };
    ask.packages.amend(id, { visibility: marketVisibility }).catch(() => undefined);
  };

  const show = async (next: InstalledPackage, about: ExtItem) => {
    installed = next;
    keepVisibility();
    note({ isGone: false });
    meet(about);
    const origin = await page?.open(next, () => known().about ?? about);
    if (isOver() || origin === undefined) return;
    note({ origin, failure: null });
    noteUse();
  };

  const bridge = createBridge(core, ask, {
    id,
    owner,
    about: () => known().about,
    working,
    isInFront,
    isAllowed,
    setSelectionMenu(selectionMenu) {
      note({ selectionMenu });
    },
    takeMail: async (document) => (await page?.takeMail(document)) ?? [],
  });

  const start = async () => {
    const [place, found] = await Promise.all([storage.loadAppPageState(id, owner), ask.packages.find(id)]);
    if (isOver()) return;
    page = createAppPage(core, ask, {
      id,
      owner,
      place,
      theme: () => pool().theme,
      isInFront,
      isSettled: () => settled >= pool().activation && isAllowed(),
      onCall(call, document) {
        void bridge.answer(call, document);
      },
      readFile: bridge.readFile,
      onDocument() {
        if (known().selectionMenu.length > 0) note({ selectionMenu: [] });
      },
      onPlace(pageId) {
        const tab = mainPages(known().about).findIndex((main) => main.id === pageId);
        note({ pageId, ...(tab === -1 ? {} : { tab }) });
        diagnostics.traffic.setSurface(`app:${id}:${pageId}`);
      },
      onExit: () => {
        pool().close();
      },
    });
    const listed = read().computerApps?.find((one) => one.id === id);
    // Of a list from before this start only the names are kept: the package knows more.
    const told = listed?.installationState === 'cached' ? undefined : listed;
    if (isMissing()) note({ isGone: true });
    else if (found !== null) await show(found, told ?? installedPluginMetadata(found.record));
    else if (listed !== undefined) note({ about: listed });
  };
  const fail = (error: unknown) => {
    note({ failure: { message: messageOf(error), text: humanizeError(error) } });
  };
  let started = start().catch(fail);

  /** `about`: the computer still has the app, without a page for phones. */
  const leaveComputer = (about: ExtItem | null) => {
    endLife();
    page?.closeSite();
    note({ isGone: true, origin: null, about });
  };

  const inStep = createAppInStep(ask, {
    id,
    isOver,
    isWanted: () => isSeen() && isConnected(),
    isInUse: () => isInUse,
    async begun() {
      await started;
      // What the phone has of it could not be read when it was opened.
      if (page === undefined && !isOver()) await (started = start().catch(fail));
    },
    facts,
    installed: () => installed,
    meet,
    show,
    leaveComputer,
    fail,
  });
  /** What waits for the page is handed over when this is known. */
  const settle = async () => {
    const { activation } = pool();
    await inStep.look();
    settled = Math.max(settled, activation);
    isInUse = true;
    page?.deliver();
  };

  const access = createAppAccess(core, {
    id,
    about: () => known().about,
    async meet() {
      await started;
      await inStep.untilMet();
      return known().about;
    },
    visibility: () => marketVisibility ?? installed?.record.visibility,
    onListed(visibility) {
      marketVisibility = visibility;
      keepVisibility();
    },
    tell(told) {
      note({ access: told });
      page?.deliver();
    },
  });
  const road = createAppRoad(core, ask, id, (lacksRoad) => {
    note({ lacksRoad });
  });

  const cameToFront = () => {
    isInUse = false;
    diagnostics.traffic.setSurface(`app:${id}`);
    noteUse();
    page?.cameToFront();
    void settle();
    void access.check();
    void road.find();
  };

  const stopListening = [
    appState.subscribe((state) => {
      if (!isInFront()) return;
      if (state === 'active') cameToFront();
      else road.stop();
    }),
    core.subscribe((state, previous) => {
      if (state.computerApps !== previous.computerApps && isMissing()) leaveComputer(null);
      // An app has come, gone or changed; perhaps this one.
      if (state.extCatalogVersion !== previous.extCatalogVersion && isSeen()) {
        inStep.noteNews();
        void settle();
      }
      if (state.accountAccessToken !== previous.accountAccessToken && isSeen()) void access.check();
      const [now, before] = [state, previous].map((one) => resolveTransportCapabilities(one).appRpcCapable);
      if (now !== before) {
        page?.onlineChanged();
        if (now === true) note({ lacksRoad: false });
        else if (isSeen()) void road.find();
      }
      if (state.connectionState === 'connected' && previous.connectionState !== 'connected' && isSeen()) void settle();
    }),
  ];

  return {
    facts,
    started,
    cameToFront,
    attach(control) {
      page?.attach(control);
    },
    hear(text) {
      page?.hear(text);
    },
    goBack() {
      if (page?.goBack() !== true) pool().close();
    },
    retryAccess() {
      void access.check();
    },
    retryRoad() {
      void road.find();
    },
    setKeyboard(height) {
      page?.setKeyboard(height);
    },
    pickSelectionEntry(key) {
      page?.pickSelectionEntry(key);
    },
    failed(code, description) {
      const why = `页面加载失败${code === undefined ? '' : `（${code}）`}${description === '' ? '' : `：${description.slice(0, 240)}`}`;
      log('app', `${id} WebView事件 ${why}`);
      page?.closeSite();
      fail(new Error(why));
      note({ origin: null });
    },
    wentBehind() {
      road.stop();
      page?.wentBehind();
      diagnostics.traffic.setSurface('other');
    },
    mailCame() {
      if (isSeen() && isConnected()) void settle();
      else page?.deliver();
    },
    hearEvent(type, data) {
      page?.hearEvent(type, data);
    },
    themeChanged() {
      page?.themeChanged();
    },
    close() {
      end.abort();
      for (const stop of stopListening) stop();
      access.stop();
      road.stop();
      life.abort();
      page?.close();
    },
  };
}
