// The app's pages and the way back. Main pages take each other's place, details lie on top of what led to them. The address shows
// where the user is ("#/notes/item-42"), the phone is told, and the history keeps it for when the page is loaded again.
import { fieldsOf, isRecord, isText, type JsonRecord, parseJson } from '../../../../lib/json';
import { utf8ByteLength } from '../../../../lib/utf8';
import { type AppNavigation, isPagePath, readAppNavigation, smallJson } from '../../../../shared/app-pages/app-navigation';
import { facts, pages } from './facts';
import { tell } from './line';
import { noteLeaving } from './stay';

const NAV_KEY = '__orvo_page';
const STATE_PUSH_MS = 800;

const isMain = (id: unknown) => pages.some((page) => page.id === id && page.kind !== 'detail');
const rootPage = pages.filter(({ id }) => isMain(id)).map(({ id }) => id)[0];
const firstSeg = (path: string) => path.split('/', 1)[0] ?? '';
const isDeclared = (path: string) => pages.some(({ id }) => id === firstSeg(path));
/** A detail needs something that it shows. */
const validPath = (path: unknown): path is string =>
  isPagePath(path) && isDeclared(path) && (isMain(firstSeg(path)) || path.length > firstSeg(path).length + 1);
/** As the browser writes it into the address. */
const canonicalPath = (path: string) => new URL(`#/${path}`, 'https://page.invalid/').hash.slice(2);

let way: readonly string[] = [];
/** Addresses that were set here, and whose change the browser has not told yet. */
let expected: readonly string[] = [];
const PAGE_STATE = new Map<string, JsonRecord>();
let statePush: ReturnType<typeof setTimeout> | undefined;
let lastPlace = '';
const listeners = new Set<(place: unknown) => void>();

// Before they are watched.
const { history } = window;
const replaceEntry = history.replaceState.bind(history);

const fullPath = () => (location.hash.startsWith('#/') ? location.hash.slice(2) : '');
const curPageForState = () => firstSeg(fullPath()) || (pages[0]?.id ?? '');
const navigation = (): AppNavigation => ({ version: 1, paths: way });

function report(code: string, detail: string): void {
  tell('pageError', { message: `${code}: ${detail}` });
  console.warn('[orvo-nav]', code, detail);
}

function rememberHistory(): void {
  const pageId = curPageForState();
  const entry = { version: 1, pageId, path: fullPath(), pageState: PAGE_STATE.get(pageId) ?? null, navigation: navigation() };
  try {
    replaceEntry({ ...fieldsOf(history.state), [NAV_KEY]: entry }, '');
  } catch {
    report('nav_state', 'cannot retain navigation entry');
  }
}

function syncHash(): void {
  rememberHistory();
  const path = fullPath();
  const pageId = firstSeg(path);
  const place = { pageId, path, navigation: navigation(), pageState: PAGE_STATE.get(pageId) ?? null };
  const said = JSON.stringify([pageId, path, way]);
  if (said === lastPlace) return;
  lastPlace = said;
  for (const listener of listeners)
    try {
      listener(place);
    } catch (error) {
      console.error(error);
    }
  tell('pageChange', place);
}

export function onPageChange(listener: unknown): () => void {
  if (typeof listener !== 'function') return () => undefined;
  const own = (place: unknown) => {
    (listener as (place: unknown) => void)(place);
  };
  listeners.add(own);
  return () => {
    listeners.delete(own);
  };
}

function go(path: string, isDeeper: boolean): void {
  const address = `#/${path}`;
  if (location.hash === address) {
    syncHash();
    return;
  }
  expected = [...expected, address];
  // Within a frame the browser's own back button would go through these steps, and nobody here would hear of it.
  if (isDeeper && window.parent === window) location.hash = address;
  else location.replace(address);
  rememberHistory();
}

window.addEventListener('hashchange', ({ newURL }) => {
  const address = newURL.includes('#') ? newURL.slice(newURL.indexOf('#')) : '';
  if (expected[0] === address) {
    expected = expected.slice(1);
    if (address === location.hash) syncHash();
    return;
  }
  expected = [];
  report('nav_ledger', `bypassed navigation primitive: ${address}`);
  syncHash();
});

function watchHistory(name: 'pushState' | 'replaceState'): void {
  const own = history[name].bind(history);
  history[name] = (...args) => {
    report('nav_raw_history', name);
    own(...args);
  };
}

export const canGoBack = (): boolean => way.length > 1;

export function goPage(id: unknown): void {
  if (!isText(id) || !isMain(id)) {
    report('nav_tab', `goPage target not a tab page: ${String(id)}`);
    return;
  }
  way = [id];
  go(id, false);
}

export function pushPage(to: unknown): void {
  if (!isText(to) || to === '' || to.startsWith('/') || to.includes('..')) {
    report('nav_slug', `pushPage bad slug: ${String(to)}`);
    return;
  }
  const base = fullPath() || rootPage;
  if (base === undefined) return;
  const wanted = isDeclared(to) ? to : `${base}/${to}`;
  if (!validPath(wanted)) {
    report('nav_slug', `invalid target: ${to}`);
    return;
  }
  const target = canonicalPath(wanted);
  if (target === base) return;
  // A plain link of the app may have led away from the end of the way; this leads there again.
  const next = way[way.length - 1] === target ? way : [...(way.length === 0 ? [base] : way), target];
  if (readAppNavigation({ version: 1, paths: next }, target) === undefined) {
    report('nav_stack', 'navigation stack over budget');
    return;
  }
  way = next;
  go(target, true);
}

export function back(): void {
  const parent = way[way.length - 2];
  if (parent === undefined) return;
  way = way.slice(0, -1);
  go(parent, false);
}

function pushStateThrottled(): void {
  statePush ??= setTimeout(() => {
    statePush = undefined;
    const pageId = curPageForState();
    const state = PAGE_STATE.get(pageId);
    if (state !== undefined) tell('pageState', { pageId, path: fullPath(), state, navigation: navigation() });
  }, STATE_PUSH_MS);
}

/** What the page keeps for the next time; with an object, its members are added. */
export function pageState(added?: unknown): JsonRecord {
  const pageId = curPageForState();
  const state = PAGE_STATE.get(pageId) ?? {};
  if (pageId === '' || typeof added !== 'object' || added === null) return state;
  const next = { ...state, ...added };
  const text = smallJson(next);
  if (text === null) {
    report('nav_state', whyNotKept(next));
    return state;
  }
  const kept = fieldsOf(parseJson(text));
  PAGE_STATE.set(pageId, kept);
  rememberHistory();
  pushStateThrottled();
  return kept;
}

function whyNotKept(state: object): string {
  try {
    return `pageState over budget ${utf8ByteLength(JSON.stringify(state))}B, kept previous`;
  } catch {
    return 'pageState not serializable';
  }
}

/** The app may go back in its own way first; true when it has. */
function handleBack(): boolean {
  if (!canGoBack()) return false;
  back();
  return true;
}

function phoneGoesBack(requestId: unknown): void {
  let isHandled = false;
  try {
    isHandled = (window as unknown as { readonly __ORVO_HANDLE_BACK__: () => unknown }).__ORVO_HANDLE_BACK__() === true;
  } catch (error) {
    report('nav_back', String(error));
  }
  if (!isHandled) isHandled = handleBack();
  const pageId = curPageForState();
  const place = { pageId, path: fullPath(), pageState: PAGE_STATE.get(pageId) ?? null, navigation: navigation() };
  if (isHandled) {
    tell('navBack', { requestId });
    return;
  }
  noteLeaving();
  tell('navExit', { ...place, requestId });
}

/** Back to where the user was: the history knows when the page was only loaded again, else the phone says it. */
function restore(): void {
  const entry = fieldsOf(fieldsOf(history.state)[NAV_KEY]);
  const isSameEntry = entry['version'] === 1 && entry['path'] === fullPath();
  const { path, navigation: saved } = isSameEntry
    ? entry
    : { path: facts.__ORVO_INITIAL_HASH__, navigation: facts.__ORVO_INITIAL_NAVIGATION__ };
  const kept = isSameEntry ? { [String(entry['pageId'])]: entry['pageState'] } : fieldsOf(facts.__ORVO_INITIAL_STATE__);
  for (const { id } of pages) {
    const state = Object.keys(kept).includes(id) ? kept[id] : undefined;
    const text = isRecord(state) ? smallJson(state) : null;
    if (text !== null) PAGE_STATE.set(id, fieldsOf(parseJson(text)));
  }
  way = rootPage === undefined ? [] : [rootPage];
  if (validPath(path)) {
    const here = canonicalPath(path);
    const known = readAppNavigation(saved, here)?.paths ?? [];
    const isKnown = isMain(known[0]) && known.every(validPath);
    way = isKnown ? known : here === firstSeg(here) || rootPage === undefined || rootPage === here ? [here] : [rootPage, here];
    go(here, false);
  } else syncHash();
}

export function startPlaces(): void {
  watchHistory('pushState');
  watchHistory('replaceState');
  Object.assign(window, { __ORVO_HANDLE_BACK__: handleBack, __orvoSysBack: phoneGoesBack });
  restore();
}
