// An app's page while it runs: its site, its documents, what it is told and what it reports.
import { fieldsOf, isNumber, isRecord, isText, type JsonRecord, listOf } from '../../../lib/json';
import type { ReadSite } from '../../platform/sites/port';
import type { WebPageControl } from '../../platform/web-page/port';
import type { ExtItem } from '../control-plane/clients/model/mini-app-records';
import { resolveTransportCapabilities } from '../control-plane/connection/model/transport-capabilities';
import type { Core } from '../control-plane/runtime/core';
import type { Ask } from '../control-plane/runtime/services';
import { type AppPageData, snapshotPageState } from '../control-plane/storage/model/app-page-state';
import { APP_PAGE, readPackage } from './app-site';
import { createBackRequests } from './back-requests';
import type * as BootScripts from './boot-script';
import type { Letter } from './model/mail';
import type { InstalledPackage } from './packages';
import { type PageCall, type PageDocument, readPageCall } from './page-document';
import {
  backScript,
  extEventScript,
  intentScript,
  keyboardScript,
  linksScript,
  LOADED,
  onlineScript,
  type PageTheme,
  selectionEndScript,
  selectionScript,
  speakScript,
  themeScript,
} from './page-scripts';

interface AppPageDeps {
  readonly id: string;
  readonly owner: string;
  readonly place: AppPageData | null;
  readonly theme: () => PageTheme;
  readonly isInFront: () => boolean;
  /** The phone knows since it came to the front whether this is the right page: only then it gets mail. */
  readonly isSettled: () => boolean;
  readonly onCall: (call: PageCall, document: PageDocument) => void;
  /** What its site serves besides the package. */
  readonly readFile: ReadSite;
  /** Another document, which has no entries of its own in the menu over selected text yet. */
  readonly onDocument: () => void;
  readonly onPlace: (pageId: string) => void;
  readonly onExit: () => void;
}

/** Of these only the last counts for a page that nobody sees. */
const HELD: readonly string[] = ['ext.data.changed', 'ext.code.changed'];
const MAIL_MS = 5000;
/** Whoever still wants to go back then gets out of an app that does not answer. */
const MOST_SILENCES = 2;

interface LivePage extends PageDocument {
  readonly key: string;
  hasLoaded: boolean;
}

let lastDocument = 0;
/** With it comes what every page runs first, which nobody needs who opens no app. */
let bootScripts: typeof BootScripts | undefined;

export function createAppPage(core: Core, ask: Ask<'appMail'>, deps: AppPageDeps) {
  const { clock, log, read } = core;
  const { files, random, sites } = core.deps.platform;
  const { id, owner, isInFront } = deps;
  const isOnline = () => resolveTransportCapabilities(read()).appRpcCapable;

  let place = deps.place;
  let control: WebPageControl | null = null;
  let document: LivePage | undefined;
  let keyboard = 0;
  let isOver = false;
  let closeSite = () => undefined as void;
  const held = new Map<string, string>();
  /** Calls that wait until mail may be handed over. They come before the page's listeners: a page may have only one of the two. */
  const waiting = new Set<() => void>();

  /** A page that still loads learns the same from what stands in front of its script, or when it has loaded. */
  const tell = (script: string) => {
    if (document?.hasLoaded === true) document.run(script);
  };
  const back = createBackRequests({
    clock,
    ask(request) {
      tell(backScript(request));
    },
    onSilence(times) {
      log('app', `返回等待超时 ${id}：保留当前页面，可重试`, false);
      if (times === MOST_SILENCES) deps.onExit();
    },
  });

  const retire = () => {
    const gone = document;
    document = undefined;
    back.cancel();
    for (const wake of waiting) wake();
    if (gone !== undefined) ask.appMail.release(id, gone.number);
  };
  const begin = (): LivePage => {
    retire();
    const next: LivePage = {
      number: ++lastDocument,
      key: Array.from({ length: 4 }, () => random().toString(36).slice(2)).join(''),
      hasLoaded: false,
      run(script) {
        if (document === next) control?.run(`if(window.__orvoDocument===${next.number}){${script}}`);
      },
    };
    document = next;
    deps.onDocument();
    return next;
  };

  const mayHaveMail = () => document?.hasLoaded === true && isInFront() && deps.isSettled();
  const deliver = () => {
    for (const wake of waiting) wake();
    if (document === undefined || !mayHaveMail()) return;
    const { number, run } = document;
    for (const { id: letter, intent } of ask.appMail.take(id, number)) run(intentScript(intent, letter, number));
    run(linksScript);
  };
  const tellHeld = () => {
    for (const script of held.values()) tell(script);
    held.clear();
  };

  const remember = (said: JsonRecord, state: unknown) => {
    const { pageId, path, navigation } = said;
    if (!isText(pageId) || pageId === '') return;
    const pageState = state === undefined ? undefined : snapshotPageState(state);
    if (pageState === null) {
      log('app', '页态超过 8192 B 或不可序列化，保留上一份合法快照', false);
      return;
    }
    const kept = { ...(isText(path) ? { path } : {}), ...(pageState === undefined ? {} : { pageState }), navigation };
    place = { pageId, at: clock.wall(), ...kept } as AppPageData;
    core.deps.storage
      .saveAppPageState(id, pageId, kept, owner, () => !isOver)
      .catch(() => {
        if (!isOver) log('probe', '应用页位尚未保存，保留旧记录', false);
      });
  };
  const stateIn = (said: JsonRecord) => (isRecord(said['pageState']) ? said['pageState'] : undefined);

  /** What a page reports; nobody answers it. */
  const reports = new Map<string, (said: JsonRecord, from: LivePage) => void>([
    [
      'intentAck',
      ({ ids, gen }, { number }) => {
        if (gen === number) ask.appMail.acknowledge(id, listOf(ids), number);
      },
    ],
    [
      'pageChange',
      (said) => {
        const { pageId, navigation } = said;
        if (isText(pageId) && pageId !== '') deps.onPlace(pageId);
        remember(said, stateIn(said));
        // A page without a way of its own has answered by moving.
        if (navigation === undefined) back.answered();
      },
    ],
    [
      'navBack',
      ({ requestId }) => {
        if (isInFront()) back.answered(requestId);
      },
    ],
    [
      'navExit',
      (said) => {
        if (!isInFront() || !back.answered(said['requestId'])) return;
        remember(said, stateIn(said));
        deps.onExit();
      },
    ],
    [
      'pageState',
      (said) => {
        if (typeof said['state'] === 'object' && said['state'] !== null) remember(said, said['state']);
      },
    ],
    [
      'scStats',
      ({ stats }) => {
        core.deps.diagnostics.apps.noteAppCache(id, stats);
      },
    ],
    [
      'pageError',
      ({ message }) => {
        log('app', `页内异常 ${id}: ${isText(message) ? message : 'page_error'}`, false);
      },
    ],
  ]);

  const opened = (loaded: LivePage) => {
    loaded.hasLoaded = true;
    loaded.run(onlineScript(isOnline()) + speakScript(loaded.number));
    if (isInFront()) tellHeld();
    loaded.run(keyboardScript(keyboard));
    deliver();
  };

  return {
    /** Begins anew with this package, on a site of its own. */
    async open(installed: InstalledPackage, about: () => ExtItem): Promise<string> {
      bootScripts ??= await import('./boot-script');
      const { bootScript } = bootScripts;
      const boot = () => {
        const { key, number } = begin();
        const { environment } = read().runtimeConfig;
        const facts = { app: about(), record: installed.record, environment, theme: deps.theme(), online: isOnline(), place, key };
        return `window.__orvoDocument=${number};\n${bootScript(facts)}`;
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
      const from = document;
      // Whoever does not know the key is another site within the page, or a document of before.
      if (from === undefined || !text.startsWith(from.key)) return;
      const said = text.slice(from.key.length);
      if (said === LOADED) {
        if (!from.hasLoaded) opened(from);
        return;
      }
      const call = readPageCall(said);
      if (call === null) return;
      const report = reports.get(call.method);
      if (report === undefined) deps.onCall(call, from);
      else report(call.params, from);
    },
    /** False when there is no page that could answer. */
    goBack() {
      if (document?.hasLoaded !== true) return false;
      back.begin();
      return true;
    },
    cameToFront() {
      tellHeld();
      deliver();
    },
    wentBehind() {
      back.cancel();
      tell(selectionEndScript);
    },
    deliver,
    hearEvent(type: string, data: JsonRecord) {
      const { pluginId } = fieldsOf(data);
      if (isText(pluginId) && pluginId !== id) return;
      const script = extEventScript(type, data);
      if (isInFront() || !HELD.includes(type)) tell(script);
      else held.set(type, script);
    },
    themeChanged() {
      tell(themeScript(deps.theme()));
    },
    onlineChanged() {
      tell(onlineScript(isOnline()));
    },
    setKeyboard(height: number) {
      keyboard = isNumber(height) ? height : 0;
      tell(keyboardScript(keyboard));
    },
    pickSelectionEntry(key: string) {
      tell(selectionScript(key));
    },
    takeMail({ number }: PageDocument): Promise<readonly Letter[]> {
      const isWaiting = () => document?.number === number && !mayHaveMail();
      const take = () => (document?.number === number && mayHaveMail() ? ask.appMail.take(id, number) : []);
      if (!isWaiting()) return Promise.resolve(take());
      return new Promise((resolve) => {
        const wake = (isLate = false) => {
          if (isWaiting() && !isLate) return;
          stop();
          waiting.delete(wake);
          resolve(take());
        };
        const stop = clock.schedule(() => {
          wake(true);
        }, MAIL_MS);
        waiting.add(wake);
      });
    },
  };
}
export type AppPage = ReturnType<typeof createAppPage>;
