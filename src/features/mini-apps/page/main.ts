// What every page of a mini app runs before its own scripts: `OrvoMobile`, through which it asks the phone, and what the phone calls
// in the page. In a browser's own window all of it is there, and says that there is no phone.
import { fieldsOf, isText, type JsonRecord, listOf, textOr } from '../../../../lib/json';
import { SDK_CACHE_PREFIX, cached } from './cache';
import { emit, listen } from './emit';
import { facts, pages, pluginId } from './facts';
import { onIntent, pendingIntents, startIntents } from './intents';
import { ask, documentId, failureOf, open, type BridgeReply, respond, tell } from './line';
import { startLinks } from './links';
import { back, canGoBack, goPage, onPageChange, pageState, pushPage, startPlaces } from './places';
import { setSelectionContext, setSelectionMenu, startSelection } from './selection';
import { startSight } from './sight';
import { startStaying } from './stay';

const { theme, capabilities, env, bridge } = facts.__ORVO_MOBILE__;

/** The field of a reply that a page waits for; a refusal is an error. */
async function fieldOf(reply: Promise<BridgeReply>, field: string, otherwise: string): Promise<unknown> {
  const answer = await reply;
  if (!answer.ok) throw failureOf(answer, otherwise);
  return answer[field];
}

async function addressOf(method: string, ref: unknown): Promise<string> {
  const url = await fieldOf(ask(method, { ref }), 'url', 'asset_unavailable');
  if (!isText(url)) throw failureOf({ ok: false }, 'asset_unavailable');
  return new URL(url, location.href).href;
}

async function probe(method: string, ref: unknown) {
  const { ok, cached: isCached, size } = await ask(method, { ref });
  return { ok, cached: isCached === true, size: typeof size === 'number' ? size : 0 };
}

/** What the phone has passed on as it came; where nothing has, its refusal. */
async function resultOf(reply: Promise<BridgeReply>): Promise<unknown> {
  const answer = await reply;
  return answer.ok ? answer['result'] : answer;
}

const get = async (key: unknown) => (await fieldOf(ask('storageGet', { key }), 'value', 'storage_error')) ?? null;
async function set(key: unknown, value: unknown): Promise<BridgeReply> {
  const reply = await ask('storageSet', { key, value });
  if (!reply.ok) throw failureOf(reply, 'storage_error');
  return reply;
}

/** With the key goes what `storageCache` keeps under it. */
async function remove(key: unknown): Promise<BridgeReply> {
  const reply = await ask('storageDelete', { key });
  const name = String(key);
  return reply.ok && !name.startsWith(SDK_CACHE_PREFIX) ? ask('storageDelete', { key: SDK_CACHE_PREFIX + name }) : reply;
}

async function keys(): Promise<readonly string[]> {
  const all = listOf(await fieldOf(ask('storageKeys'), 'keys', 'storage_error')).filter(isText);
  return [...new Set(all.map((key) => (key.startsWith(SDK_CACHE_PREFIX) ? key.slice(SDK_CACHE_PREFIX.length) : key)))].sort();
}

const submissions: readonly unknown[] = ['agent/send', 'session/create'];
/** After these nobody knows whether the computer has taken it. */
const openEnds: readonly unknown[] = ['rpc_timeout', 'rpc_error', 'network_error', 'bad_json'];
let lastSubmission = 0;

async function callDaemon(path: unknown, body?: JsonRecord): Promise<unknown> {
  if (!submissions.includes(path)) return resultOf(ask('callDaemon', { path, body: { ...body } }));
  const clientRequestId = textOr(body?.['clientRequestId'], '') || `cr_app_${documentId}_${++lastSubmission}`;
  const answer = await resultOf(ask('callDaemon', { path, body: { ...body, pluginId, clientRequestId } }));
  const told = { clientRequestId, ...fieldsOf(answer ?? { ok: false, code: 'bad_json' }) } as JsonRecord;
  const isOpen = told['ok'] !== true && openEnds.includes(told['code']);
  return isOpen ? { ...told, status: 'acceptance_unknown', queued: null, position: null, recoverable: true } : told;
}

async function callCommand(command: unknown, flags: unknown = {}): Promise<unknown> {
  const { ok, result, error } = await ask('callCommand', { command, flags });
  return ok ? result : { success: false, error: error ?? 'not_available_on_mobile' };
}

function applyTheme(mode: unknown, vars: Readonly<Record<string, string>> = {}): void {
  for (const name of Object.keys(vars)) document.documentElement.style.setProperty(name, vars[name] ?? null);
  emit('orvo.theme.changed', { mode, vars });
}

let stopCards = () => undefined as void;
const friends = {
  invite: ({ to, card, expiresIn }: JsonRecord = {}) => callDaemon('friends/invite', { pluginId, to, card, expiresIn }),
  updateCard: (cardId: unknown, { joined, total }: JsonRecord = {}) =>
    callDaemon('friends/update-card', { pluginId, card_id: String(cardId), joined, total }),
  onCard(handler: unknown) {
    if (typeof handler !== 'function') return () => undefined;
    stopCards();
    stopCards = listen('orvo.ext.event', ({ type, pluginId: app, intent, payload }: JsonRecord) => {
      if (type === 'ext.intent.received' && app === pluginId && intent === 'friends.card') (handler as (card: unknown) => void)(payload);
    });
    return stopCards;
  },
  offCard() {
    stopCards();
  },
};

const phone = {
  env,
  bridge,
  pluginId,
  capabilities,
  online: facts.__ORVO_INITIAL_ONLINE__,
  setSelectionMenu,
  setSelectionContext,
  callCommand,
  pages: () => pages.map((page) => ({ ...page })),
  onPageChange,
  pickImage: (options?: object) => ask('pickImage', options),
  pickFile: (options?: object) => ask('pickFile', options),
  recordStart: () => ask('recordStart'),
  recordStop: () => ask('recordStop'),
  assetUrl: (ref: unknown) => addressOf('assetUrl', ref),
  assetProbe: (ref: unknown) => probe('assetProbe', ref),
  fileProbe: (ref: unknown) => probe('fileProbe', ref),
  fileOpen: (ref: unknown) => addressOf('fileOpen', ref),
  fileShare: (options?: object) => ask('fileShare', options),
  filePut: (options?: object) => ask('filePut', options),
  storageGet: get,
  storageSet: set,
  storageDelete: remove,
  storageKeys: keys,
  storageCache: (options: object = {}) => cached(options, { get, set }),
  async dataVersion() {
    const version = await fieldOf(ask('dataVersion'), 'version', 'data_version_unavailable');
    if (typeof version !== 'number') throw failureOf({ ok: false }, 'data_version_unavailable');
    return { version };
  },
  callDaemon,
  openApp: (appId: unknown, intent?: unknown) => ask('openApp', { appId, intent }),
  requestAppLink: (operation: unknown, args: unknown = {}) => resultOf(ask('appLink', { operation, args })),
  onIntent,
  pendingIntents,
  openURL: (url: unknown) => ask('openURL', { url }),
  saveAndShare: (options?: object) => ask('saveAndShare', options),
  copyText: (text: unknown) => ask('copyText', { text }),
  onEvent: (listener: unknown) => listen('orvo.ext.event', listener),
  friends,
  theme: { current: () => theme, apply: applyTheme },
  goPage,
  pushPage,
  back,
  canGoBack,
  pageState,
};

Object.assign(window, {
  OrvoMobile: phone,
  __orvoMobileRespond: respond,
  __orvoBridgeReady: open,
});
window.addEventListener('error', ({ message }) => {
  tell('pageError', { message: message || 'page_error' });
});
applyTheme(theme.mode, theme.vars);
startSight();
startStaying();
startIntents();
startSelection();
startPlaces();
startLinks();
