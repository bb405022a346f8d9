// An app's page while it runs: its site, its documents, and what it is told.
import { fieldsOf, isNumber, isText, type JsonRecord } from '../../../lib/json';
import type { ReadSite } from '../../platform/sites/port';
import type { WebPageControl } from '../../platform/web-page/port';
import type { ExtItem } from '../control-plane/clients/model/mini-app-records';
import { resolveTransportCapabilities } from '../control-plane/connection/model/transport-capabilities';
import type { Core } from '../control-plane/runtime/core';
import type { Ask } from '../control-plane/runtime/services';
import type { AppPageData } from '../control-plane/storage/model/app-page-state';
import { APP_PAGE, readPackage } from './app-site';
import { createAppBackController } from './back-requests';
import { bootScript } from './later-scripts';
import type { InstalledPackage } from './packages';
import { type BridgeEnvelope, type PageDocument, readPageCall } from './page-document';
import { createPageMail } from './page-mail';
import { createPageReports } from './page-reports';
import {
  backScript,
  buildExtEventScript,
  appKeyboardScript,
  LOADED,
  buildConnectivityScript,
  type PageTheme,
  selectionEndScript,
  selectionScript,
  speakScript,
  buildThemeScript,
} from './page-scripts';

interface AppPageDeps {
  readonly id: string;
  readonly owner: string;
  readonly place: AppPageData | null;
  readonly theme: () => PageTheme;
  readonly isInFront: () => boolean;
  /** The phone knows since it came to the front whether this is the right page: only then it gets mail. */
  readonly isSettled: () => boolean;
  readonly onCall: (call: BridgeEnvelope, document: PageDocument) => void;
  /** What its site serves besides the package. */
  readonly readFile: ReadSite;
  /** Another document, which has no entries of its own in the menu over selected text yet. */
  readonly onDocument: () => void;
  readonly onPlace: (pageId: string) => void;
  readonly onExit: () => void;
}

/** Of these only the last counts for a page that nobody sees. */
const HELD: readonly string[] = ['ext.data.changed', 'ext.code.changed'];
/** Whoever still wants to go back then gets out of an app that does not answer. */
const MOST_SILENCES = 2;
/** So many presses of Back within this time mean the app itself, whatever its page answers: none may hold its user. */
const HURRY = { presses: 6, ms: 3000 };

interface LivePage extends PageDocument {
  readonly key: string;
  hasLoaded: boolean;
}

let lastDocument = 0;

export function createAppPage(core: Core, ask: Ask<'appMail'>, deps: AppPageDeps) {
  const { clock, log, read } = core;
  const { files, random, sites } = core.deps.platform;
  const { id, isInFront } = deps;
  const isOnline = () => resolveTransportCapabilities(read()).appRpcCapable;

  let control: WebPageControl | null = null;
  let document: LivePage | undefined;
  /** Has asked for its script while another one runs: perhaps no more than a frame within that. It takes its place once it has loaded. */
  let next: LivePage | undefined;
  let keyboard = 0;
  let isOver = false;
  let presses: readonly number[] = [];
  let closeSite = () => undefined as void;
  const held = new Map<string, string>();

  /** A page that still loads learns the same from what stands in front of its script, or when it has loaded. */
  const tell = (script: string) => {
    if (document?.hasLoaded === true) document.run(script);
  };
  const back = createAppBackController({
    clock,
    ask(request) {
      tell(backScript(request));
    },
    onTimeout(times) {
      log('app', `返回等待超时 ${id}：保留当前页面，可重试`, false);
      if (times === MOST_SILENCES) deps.onExit();
    },
  });

  const mail = createPageMail(core, ask, {
    id,
    document: () => document,
    mayHaveMail: () => document?.hasLoaded === true && isInFront() && deps.isSettled(),
  });
  const reports = createPageReports(core, ask, { ...deps, back, isOver: () => isOver });

  const retire = () => {
    const gone = document;
    document = next = undefined;
    back.cancel();
    if (gone !== undefined) mail.release(gone);
  };
  const take = (own: LivePage) => {
    retire();
    document = own;
    deps.onDocument();
  };
  const begin = (): LivePage => {
    const own: LivePage = {
      number: ++lastDocument,
      key: Array.from({ length: 4 }, () => random().toString(36).slice(2)).join(''),
      hasLoaded: false,
      run(script) {
        if (document === own) control?.run(`if(window.__orvoDocument===${own.number}){${script}}`);
      },
    };
    if (document?.hasLoaded === true) next = own;
    else take(own);
    return own;
  };

  const tellHeld = () => {
    for (const script of held.values()) tell(script);
    held.clear();
  };

  const opened = (loaded: LivePage) => {
    loaded.hasLoaded = true;
    loaded.run(buildConnectivityScript(isOnline()) + speakScript(loaded.number));
    if (isInFront()) tellHeld();
    loaded.run(appKeyboardScript(keyboard));
    mail.deliver();
  };

  return {
    /** Begins anew with this package, on a site of its own. */
    async open(installed: InstalledPackage, about: () => ExtItem): Promise<string> {
      const { buildBootJs } = await bootScript.load();
      const boot = () => {
        const { key, number } = begin();
        const { environment } = read().runtimeConfig;
        const facts = {
          app: about(),
          record: installed.record,
          environment,
          theme: deps.theme(),
          online: isOnline(),
          place: reports.place(),
          key,
        };
        return `window.__orvoDocument=${number};\n${buildBootJs(facts)}`;
      };
      const readOwn = readPackage(files, installed, boot);
      const readAny: ReadSite = async (path) => {
        const file = await deps.readFile(path);
        return file === null ? readOwn(path) : core.deps.diagnostics.apps.countMedia(file);
      };
      retire();
      const site = await sites.open(readAny, [APP_PAGE, '/boot.js']);
      closeSite();
      closeSite = () => {
        site.close();
      };
      if (isOver) closeSite();
      return site.origin;
    },
    closeSite() {
      retire();
      closeSite();
    },
    close() {
      isOver = true;
      retire();
      closeSite();
    },
    attach(page: WebPageControl | null) {
      // What has not loaded yet may be the next page, which begins before this one goes.
      if (page === null && document?.hasLoaded === true) retire();
      control = page;
    },
    hear(text: string) {
      if (next !== undefined && text === next.key + LOADED) take(next);
      const from = document;
      // Whoever does not know the key is another site within the page, or a document of before.
      if (from === undefined || !text.startsWith(from.key)) return;
      const said = text.slice(from.key.length);
      if (said === LOADED) {
        if (!from.hasLoaded) opened(from);
        return;
      }
      const call = readPageCall(said);
      if (call !== null && !reports.hear(call, from)) deps.onCall(call, from);
    },
    /** False when there is no page that could answer. */
    goBack() {
      if (document?.hasLoaded !== true) return false;
      const now = clock.monotonic();
      presses = [...presses.filter((at) => now - at < HURRY.ms), now];
      if (presses.length >= HURRY.presses) {
        presses = [];
        return false;
      }
      back.begin();
      return true;
    },
    cameToFront() {
      tellHeld();
      mail.deliver();
    },
    wentBehind() {
      back.cancel();
      tell(selectionEndScript);
    },
    deliver: mail.deliver,
    hearEvent(type: string, data: JsonRecord) {
      const { pluginId } = fieldsOf(data);
      if (isText(pluginId) && pluginId !== id) return;
      const script = buildExtEventScript(type, data);
      if (isInFront() || !HELD.includes(type)) tell(script);
      else held.set(type, script);
    },
    themeChanged() {
      tell(buildThemeScript(deps.theme()));
    },
    onlineChanged() {
      tell(buildConnectivityScript(isOnline()));
    },
    setKeyboard(height: number) {
      keyboard = isNumber(height) ? height : 0;
      tell(appKeyboardScript(keyboard));
    },
    pickSelectionEntry(key: string) {
      tell(selectionScript(key));
    },
    takeMail: mail.take,
  };
}
export type AppPage = ReturnType<typeof createAppPage>;
