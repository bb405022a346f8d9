// What the phone runs in a mini app's page to tell it something. A page that fails at it does no harm.
import { isNumber, type JsonRecord } from '../../../lib/json';
import type { Intent } from './model/mail';

/** The colours of the app around it, as a page names them. */
export interface PageTheme {
  readonly mode: 'dark' | 'light';
  /** By the names of CSS variables. */
  readonly vars: Readonly<Record<string, string>>;
}

/** The page's first word, told past everything that waits in it. */
export const LOADED = 'loaded';

/** A value as it may stand in any script, also between the tags of a page. */
export const written = (value: unknown): string =>
  JSON.stringify(value ?? null).replace(/[<\u2028\u2029]/g, (sign) => `\\u${sign.charCodeAt(0).toString(16).padStart(4, '0')}`);

const guarded = (script: string) => `try{${script}}catch(e){}`;
const call = (name: string, ...args: readonly unknown[]) => guarded(`if(window.${name})window.${name}(${args.map(written).join()})`);
const event = (name: string, detail: unknown) =>
  guarded(`window.dispatchEvent(new CustomEvent(${written(name)},{detail:${written(detail)}}))`);

export const buildConnectivityScript = (online: boolean): string =>
  guarded(`if(window.OrvoMobile)window.OrvoMobile.online=${online}`) + event('orvo.connectivity.changed', { online });

/** From here on the phone hears the page. */
export const speakScript = (document: number): string => call('__orvoIntentGeneration', document) + call('__orvoBridgeReady');

export function buildThemeScript({ mode, vars }: PageTheme): string {
  const own = Object.entries(vars).flatMap(([name, value]) => (name.startsWith('--orvo-') ? [[name, value.replace(/["'\\\n]/g, '')]] : []));
  const set = `${written(own)}.forEach(function(one){document.documentElement.style.setProperty(one[0],one[1])})`;
  return guarded(set) + event('orvo.theme.changed', { mode, vars: Object.fromEntries(own) as unknown });
}

export const buildExtEventScript = (type: string, data: JsonRecord): string => event('orvo.ext.event', { type, ...data });

export function buildIntentScript({ type, payload }: Intent, id: string, document: number): string {
  const detail = { type, ...payload };
  return guarded(
    `if(window.__orvoDeliverIntent)window.__orvoDeliverIntent(${[detail, id, document].map(written).join()});else ${event('orvo.intent', detail)}`,
  );
}

export function appKeyboardScript(height: number): string {
  const free = isNumber(height) ? Math.max(0, Math.round(height * 100) / 100) : 0;
  return (
    guarded(`window.__ORVO_KEYBOARD_HEIGHT__=${free};document.documentElement.style.setProperty("--orvo-keyboard-height","${free}px")`) +
    event('orvo.keyboard.changed', { height: free }) +
    call('__orvoKeyboard', free)
  );
}

/** Whether its user has the app before them. */
export const sightScript = (isSeen: boolean): string => call('__orvoSeen', isSeen);

export const backScript = (request: number): string => call('__orvoSysBack', request);

/** Any page that does not hang says a word to it. */
export const wordScript = call('__orvoPostToPhone', '');

/** What a page reports when its user begins to do something in it. */
export const TOUCHED = 'touched';
const touched = written(JSON.stringify({ __orvoMobile: true, method: TOUCHED }));
export const untilTouchedScript = guarded(
  `["pointerdown","keydown","input"].forEach(function(name){window.addEventListener(name,function(){window.__orvoPostToPhone(${touched})},{capture:true,once:true})})`,
);

/** Links wait where the page asks for them. */
export const linksScript = guarded('var links=window.__ORVO_APP_LINK_RUNTIME__;if(links)links.refresh()');

/** Only the page still knows what was selected. */
export const selectionScript = (key: string): string =>
  guarded(
    `var picked=window.__orvoSelectionMenuCapture&&window.__orvoSelectionMenuCapture(${written(key)});if(picked)window.__orvoSelectionMenuInvoke(picked)`,
  );

export const selectionEndScript = call('__orvoSelectionMenuDeactivate');
