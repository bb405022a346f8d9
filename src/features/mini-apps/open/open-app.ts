// One open mini app, from the tap to the running page: may the user open it, is it on the phone, is it still the one that the computer has.
import { createStore, type StoreApi } from 'zustand/vanilla';
import { abortError } from '../../../../lib/coded-error';
import { startJob } from '../../../../lib/job';
import type { JsonRecord } from '../../../../lib/json';
import type { SelectionEntry, WebPageControl } from '../../../platform/web-page/port';
import type { ExtItem } from '../../control-plane/clients/model/mini-app-records';
import { resolveTransportCapabilities } from '../../control-plane/connection/model/transport-capabilities';
import { lookPause } from '../../control-plane/core/look-pause';
import type { Core, Reading } from '../../control-plane/runtime/core';
import type { Ask } from '../../control-plane/runtime/services';
import { type BehindBridge, createBridge } from '../bridge/create-bridge';
import type { AppKnown } from '../model/app-screen';
import { createAppAccess } from './app-access';
import { createAppInStep } from './app-in-step';
import { type AppPage, createAppPage } from './app-page';
import { createAppRoad } from './app-road';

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
  /** The page could not be loaded, or had to be ended. */
  failed(code: number | undefined, description: string): void;
}

/** What the list of open apps tells each of them. */
interface Told {
  /** What the phone has of the app is known; its page loads, if it has one. */
  readonly started: Promise<unknown>;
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
  const { clock, deps, log, read } = core;
  const { appViews, diagnostics, storage } = deps;
  const { appState } = deps.platform;
  const pool = appViews.getState;
  const owner = pool().owner ?? '';
  const facts = createStore<AppFacts>(() => first);
  const { getState: known, setState: note } = facts;

  let isOver = false;
  /** Ends when the computer no longer has the app. Should it come back, that is another life. */
  let life = new AbortController();
  /** The last coming to the front after which the phone knew that this is the right page. */
  let settled = -1;
  /** Since it came to the front its user has done something in the page, or the phone has had the time to see which is the right one. */
  let isInUse = false;

  const isInFront = () => !isOver && pool().activeId === id;
  const isSeen = () => isInFront() && appState.current() === 'active';
  /** Until then its page is covered: what a link marks there would be gone before anybody sees it. */
  const isAllowed = () => known().access.status === 'allowed';
  const isConnected = () => read().connectionState === 'connected' && read().runtimeConfig.deviceId.trim() !== '';
  const about = () => known().about;

  const noteUse = () => {
    if (isInFront() && known().origin !== null) storage.recordRecentApp(id).catch(() => undefined);
  };

  const page: AppPage = createAppPage(core, ask, {
    id,
    owner,
    theme: () => pool().theme,
    isInFront,
    isSettled: () => settled >= pool().activation && isAllowed(),
    onCall(call, document) {
      void bridge.answer(call, document);
    },
    readFile: (path) => bridge.readFile(path),
    onDocument() {
      if (known().selectionMenu.length > 0) note({ selectionMenu: [] });
    },
    onTouch() {
      isInUse = true;
    },
    onPlace(pageId) {
      const tab = mainPages(about()).findIndex((main) => main.id === pageId);
      note({ pageId, ...(tab === -1 ? {} : { tab }) });
      diagnostics.traffic.setSurface(`app:${id}:${pageId}`);
    },
    onExit() {
      pool().close();
    },
  });
  const bridge = createBridge(core, ask, {
    id,
    owner,
    about,
    working(): Reading {
      const own = life;
      return { ...startJob(() => life === own && !isOver, 'app_not_installed'), signal: own.signal };
    },
    isInFront: () => isInFront() && isAllowed(),
    isAllowed,
    setSelectionMenu(selectionMenu) {
      note({ selectionMenu });
    },
    takeMail: page.takeMail,
  });

  const inStep = createAppInStep(core, ask, {
    id,
    facts,
    page,
    isOver: () => isOver,
    isWanted: () => isSeen() && isConnected(),
    isInUse: () => isInUse,
    onShown: noteUse,
    onSource() {
      if (isSeen()) void access.check();
    },
    onGone() {
      life.abort(abortError('app_not_installed'));
      life = new AbortController();
    },
  });
  /** What waits for the page is handed over when this is known. */
  const settle = async () => {
    const { activation } = pool();
    const isMissing = await inStep.look();
    settled = Math.max(settled, activation);
    isInUse = true;
    page.deliver();
    lookLater(isMissing);
  };
  /** Since when its user has been waiting for a page that could not be had. */
  let missingSince: number | undefined;
  let stopWaiting = () => undefined as void;
  const lookLater = (isMissing: boolean) => {
    stopWaiting();
    missingSince = isMissing && isSeen() ? (missingSince ?? clock.monotonic()) : undefined;
    if (missingSince !== undefined) stopWaiting = clock.schedule(() => void settle(), lookPause(clock.monotonic() - missingSince));
  };
  const access = createAppAccess(core, {
    id,
    about,
    meet: inStep.met,
    visibility: inStep.visibility,
    onListed: inStep.noteVisibility,
    tell(told) {
      note({ access: told });
      page.deliver();
    },
  });
  const road = createAppRoad(core, ask, id, (lacksRoad) => {
    note({ lacksRoad });
  });

  const cameToFront = () => {
    isInUse = false;
    diagnostics.traffic.setSurface(`app:${id}`);
    noteUse();
    if (page.isStuck() || known().failure !== null) inStep.beginAnew();
    page.cameToFront();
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
      if (state.computerApps !== previous.computerApps) inStep.listChanged();
      // An app has come, gone or changed; perhaps this one.
      if (state.extCatalogVersion !== previous.extCatalogVersion && isSeen()) {
        inStep.noteNews();
        void settle();
      }
      if (state.accountAccessToken !== previous.accountAccessToken && isSeen()) void access.check();
      const [now, before] = [state, previous].map((one) => resolveTransportCapabilities(one).appRpcCapable);
      if (now !== before) {
        page.onlineChanged();
        if (now === true) note({ lacksRoad: false });
        else if (isSeen()) void road.find();
      }
      if (state.connectionState === 'connected' && previous.connectionState !== 'connected' && isSeen()) void settle();
    }),
  ];

  return {
    facts,
    started: inStep.begun(),
    cameToFront,
    attach: page.attach,
    hear: page.hear,
    goBack() {
      if (!page.goBack()) pool().close();
    },
    retryAccess() {
      void access.check();
    },
    retryRoad() {
      void road.find();
    },
    setKeyboard: page.setKeyboard,
    pickSelectionEntry: page.pickSelectionEntry,
    failed(code, description) {
      // What a page had posted before it was ended may still come in.
      if (known().origin === null) return;
      const why = `页面加载失败${code === undefined ? '' : `（${code}）`}${description === '' ? '' : `：${description.slice(0, 240)}`}`;
      log('app', `${id} WebView事件 ${why}`);
      inStep.endPage(new Error(why));
    },
    wentBehind() {
      lookLater(false);
      road.stop();
      ask.appRecorder.leave(id);
      page.wentBehind();
      diagnostics.traffic.setSurface('other');
    },
    mailCame() {
      if (isSeen() && isConnected()) void settle();
      else page.deliver();
    },
    hearEvent: page.hearEvent,
    themeChanged: page.themeChanged,
    close() {
      isOver = true;
      for (const stop of stopListening) stop();
      stopWaiting();
      access.stop();
      road.stop();
      life.abort();
      page.close();
    },
  };
}
