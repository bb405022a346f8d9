// An app's page while it runs: its site, its documents, and what it is told.
import { fieldsOf, isNumber, isText, type JsonRecord } from '../../../../lib/json';
import type { ReadSite } from '../../../platform/sites/port';
import type { WebPageControl } from '../../../platform/web-page/port';
import type { ExtItem } from '../../control-plane/clients/model/mini-app-records';
import { resolveTransportCapabilities } from '../../control-plane/connection/model/transport-capabilities';
import type { Core } from '../../control-plane/runtime/core';
import type { Ask } from '../../control-plane/runtime/services';
import { bootScript } from '../later-scripts';
import type { InstalledPackage } from '../packages';
import {
  backScript,
  buildExtEventScript,
  appKeyboardScript,
  LOADED,
  buildConnectivityScript,
  type PageTheme,
  selectionEndScript,
  selectionScript,
  sightScript,
  speakScript,
  untilTouchedScript,
  buildThemeScript,
  wordScript,
} from '../page-scripts';
import { APP_PAGE, readPackage } from './app-site';
import { createBackRequests } from './back-requests';
import { type BridgeEnvelope, type PageDocument, readPageCall } from './page-document';
import { createPageLoads } from './page-loads';
import { createPageMail } from './page-mail';
import { createPageReports } from './page-reports';

interface AppPageDeps {
  readonly id: string;
  readonly owner: string;
  readonly theme: () => PageTheme;
  readonly isInFront: () => boolean;
  /** The phone knows since it came to the front whether this is the right page: only then it gets mail. */
  readonly isSettled: () => boolean;
  readonly onCall: (call: BridgeEnvelope, document: PageDocument) => void;
  /** What its site serves besides the package. */
  readonly readFile: ReadSite;
  /** Another document, which has no entries of its own in the menu over selected text yet. */
  readonly onDocument: () => void;
  /** Its user does something in it, for the first time since it came to the front. */
  readonly onTouch: () => void;
  readonly onPlace: (pageId: string) => void;
  readonly onExit: () => void;
}

/** Of these only the last counts for a page that nobody sees. */
const HELD: readonly string[] = ['ext.data.changed', 'ext.code.changed'];

export function createAppPage(core: Core, ask: Ask<'appMail'>, deps: AppPageDeps) {
  const { clock, log, read } = core;
  const { files, random, sites } = core.deps.platform;
  const { id, isInFront } = deps;
  const isOnline = () => resolveTransportCapabilities(read()).appRpcCapable;

  let control: WebPageControl | null = null;
  let keyboard = 0;
  let isOver = false;
  /** It has not said a word since its user wanted to go back. */
  let isStuck = false;
  let closeSite = () => undefined as void;
  const held = new Map<string, string>();

  const loads = createPageLoads({
    random,
    run(script) {
      control?.run(script);
    },
    came: deps.onDocument,
    went(document) {
      mail.release(document);
    },
  });
  /** A page that still loads learns the same from what stands in front of its script, or when it has loaded. */
  const tell = (script: string) => {
    const page = loads.page();
    if (page?.hasLoaded === true) page.run(script);
  };
  /** Any page that does not hang answers at once, also while it loads. */
  const doubt = () => {
    isStuck = true;
    control?.run(wordScript);
  };
  const back = createBackRequests({
    clock,
    ask(request) {
      tell(backScript(request));
    },
    leave(isSilent) {
      if (isSilent) {
        log('app', `返回等待超时 ${id}：保留当前页面，可重试`, false);
        doubt();
      }
      deps.onExit();
    },
  });

  const mail = createPageMail(core, ask, {
    id,
    document: loads.page,
    mayHaveMail: () => loads.page()?.hasLoaded === true && isInFront() && deps.isSettled(),
  });
  const reports = createPageReports(core, ask, { ...deps, back, isOver: () => isOver });

  /** Somebody looks at it. */
  const greet = () => {
    for (const script of held.values()) tell(script);
    held.clear();
    tell(untilTouchedScript);
  };

  const opened = (page: PageDocument) => {
    page.run(buildConnectivityScript(isOnline()) + speakScript(page.number));
    if (isInFront()) greet();
    else page.run(sightScript(false));
    page.run(appKeyboardScript(keyboard));
    mail.deliver();
  };

  return {
    ready: reports.ready,
    /** Begins anew with this package, on a site of its own. */
    async open(installed: InstalledPackage, about: () => ExtItem): Promise<string> {
      const { buildBootJs } = await bootScript.load();
      const boot = () => {
        const { key, number } = loads.begin();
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
      loads.end();
      isStuck = false;
      const site = await sites.open(readAny, [APP_PAGE, '/boot.js']);
      closeSite();
      closeSite = () => {
        site.close();
      };
      if (isOver) closeSite();
      return site.origin;
    },
    closeSite() {
      loads.end();
      closeSite();
    },
    close() {
      isOver = true;
      back.end();
      loads.end();
      closeSite();
    },
    attach(page: WebPageControl | null) {
      if (page === null) loads.retire();
      control = page;
    },
    hear(text: string) {
      const page = loads.speakerOf(text);
      if (page === undefined) return;
      isStuck = false;
      const said = text.slice(page.key.length);
      if (said !== LOADED) {
        const call = readPageCall(said);
        if (call !== null && !reports.hear(call, page)) deps.onCall(call, page);
      } else if (!page.hasLoaded) {
        page.hasLoaded = true;
        opened(page);
      }
    },
    /** It hangs, and would go on hanging. */
    isStuck: () => isStuck,
    /** False when there is no page that could answer. */
    goBack() {
      if (loads.page()?.hasLoaded === true) {
        back.press();
        return true;
      }
      doubt();
      return false;
    },
    cameToFront() {
      tell(sightScript(true));
      greet();
      mail.deliver();
    },
    wentBehind() {
      back.end();
      tell(selectionEndScript);
      tell(sightScript(false));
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
