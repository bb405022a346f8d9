// Links that open something in this app: the phone keeps them until the page has claimed them, and each goes to the handler that the
// app has for its action. Of links to a view only the newest counts.
import { fieldsOf, isName, isNumber, isText, listOf, textOr } from '../../../../lib/json';
import { type AppDeepLink, type AppLinkDelivery, buildAppDeepLink, parseAppDeepLink } from '../../../../shared/app-links/app-deep-link';
import { type AppLinkAction, resolveAppDeepLink } from '../../../../shared/app-links/app-link-contract';
import { emit } from './emit';
import { facts, pluginId } from './facts';
import { highlight } from './highlight';
import { ask, failureOf, type BridgeReply } from './line';

interface Context {
  readonly signal: AbortSignal;
  /** Nothing newer has taken its place. */
  readonly isCurrent: () => boolean;
}
type Handler = (delivery: AppLinkDelivery, context: Context) => unknown;

interface Outcome {
  readonly id: string;
  readonly action: string;
  readonly status: string;
  readonly at: number;
  readonly error?: string;
}

const KEPT_MS = 60_000;
const MOST_QUEUED = 256;
const MOST_SEEN = 4096;
const MOST_OUTCOMES = 32;
const LONGEST_ERROR = 256;

const { contract, packageVersion, packageHash } = facts.__ORVO_APP_LINKS__;
const isOpenToOthers = contract.errors.length === 0 && contract.actions.length > 0;

const handlers = new Map<string, Handler>();
const queue = new Map<string, AppLinkDelivery>();
/** Links of this page to its own app: nobody else knows of them. */
const ownLinks = new Set<string>();
/** False when it has gone already. */
const forget = (id: string): boolean => {
  ownLinks.delete(id);
  return queue.delete(id);
};
/** Until when a delivery cannot come a second time. */
const seen = new Map<string, number>();
let outcomes: readonly Outcome[] = [];
let newestView = '';
let view = new AbortController();
let lastOwn = 0;

function report({ id, action }: AppLinkDelivery, status: string, error?: unknown): void {
  const why =
    error === undefined ? {} : { error: (error instanceof Error ? error.message : textOr(error, 'unknown')).slice(0, LONGEST_ERROR) };
  const outcome = { id, action, status, at: Date.now(), ...why };
  outcomes = [...outcomes, outcome].slice(-MOST_OUTCOMES);
  emit('orvo.link.result', outcome);
}

/** What the phone answers, or its refusal as an error. */
async function askLinks(operation: string, args: object = {}): Promise<BridgeReply> {
  const reply = await ask('appLink', { operation, args });
  const result = reply.ok ? (fieldsOf(reply['result']) as BridgeReply) : reply;
  if (!result.ok) throw failureOf(result, 'app_link_failed');
  return result;
}

function prune(): void {
  const now = Date.now();
  seen.forEach((until, id) => {
    if (until <= now) seen.delete(id);
  });
  queue.forEach((delivery, id) => {
    if (delivery.expiresAt > now) return;
    forget(id);
    report(delivery, 'expired');
  });
}

async function run(delivery: AppLinkDelivery, handler: Handler): Promise<void> {
  const { id, action, params } = delivery;
  const isView = action === 'view';
  const own = new AbortController();
  if (isView) {
    view.abort();
    view = own;
  }
  const isCurrent = () => !own.signal.aborted && (!isView || newestView === id);
  let status = 'handled';
  let failure: unknown;
  try {
    const shown = await handler(delivery, { signal: own.signal, isCurrent });
    const { select } = params;
    if (isView && select !== undefined && isCurrent()) {
      const root = [shown, (shown as { readonly root?: unknown } | undefined)?.root].find((one) => one instanceof Element);
      status = (await highlight(root ?? document, select, id, own.signal)) ? 'highlighted' : 'target_missing';
    }
  } catch (error) {
    status = 'failed';
    failure = error;
  }
  if (isCurrent()) report(delivery, status, failure);
  else report(delivery, 'superseded');
}

let isDraining = false;
let lookAgain: ReturnType<typeof setTimeout> | undefined;

async function drain(): Promise<void> {
  if (isDraining) return;
  isDraining = true;
  clearTimeout(lookAgain);
  for (;;) {
    prune();
    const delivery = Array.from(queue.values())[0];
    if (delivery === undefined) break;
    const { id, action } = delivery;
    const isOvertaken = () => action === 'view' && id !== newestView;
    const handler = handlers.get(action);
    if (handler === undefined && !isOvertaken()) break;
    let isOurs = ownLinks.has(id);
    try {
      isOurs ||= (await askLinks('claim', { id }))['accepted'] === true;
    } catch (error) {
      report(delivery, 'delivery_failed', error);
      break;
    }
    // It may have expired meanwhile.
    if (!forget(id)) continue;
    if (!isOurs) report(delivery, 'not_claimed');
    else if (isOvertaken() || handler === undefined) report(delivery, 'superseded');
    else void run(delivery, handler);
  }
  isDraining = false;
  const expiries = Array.from(queue.values(), ({ expiresAt }) => expiresAt);
  if (expiries.length > 0) lookAgain = setTimeout(() => void drain(), Math.max(1, Math.min(...expiries) - Date.now() + 1));
}

function receive({ appId, href, params }: AppDeepLink, { action }: AppLinkAction, id: string, createdAt: number, expiresAt: number): void {
  seen.set(id, expiresAt);
  queue.set(id, { version: 1, id, appId, action, params, href, createdAt, expiresAt, packageVersion, packageHash });
  if (action === 'view') {
    newestView = id;
    view.abort();
  }
  void drain();
}

const isFull = () => queue.size >= MOST_QUEUED || seen.size >= MOST_SEEN;

function take(told: unknown): void {
  const { id, appId, href, createdAt, expiresAt, packageVersion: version, packageHash: hash } = fieldsOf(told);
  const now = Date.now();
  prune();
  if (!isName(id) || id.length > 128 || seen.has(id) || appId !== pluginId || !isNumber(expiresAt) || expiresAt <= now || isFull()) return;
  // A link waits for the very page that it was made for.
  if ((isText(version) && version !== packageVersion) || (isText(hash) && hash !== packageHash)) return;
  const link = parseAppDeepLink(href);
  const action = link === null ? null : resolveAppDeepLink(link, contract).action;
  if (link !== null && action !== null)
    receive(link, action, id, isNumber(createdAt) ? createdAt : now, Math.min(expiresAt, now + KEPT_MS));
}

let refreshing: Promise<void> | undefined;
let isStale = false;

/** Asks the phone what waits for this page. */
function refresh(): Promise<void> {
  if (!isOpenToOthers) return Promise.resolve();
  isStale = true;
  const read = async () => {
    while (isStale) {
      isStale = false;
      const { deliveries } = await askLinks('pending');
      listOf(deliveries).forEach(take);
      await drain();
    }
  };
  refreshing ??= read()
    .catch(() => undefined)
    .then(() => {
      refreshing = undefined;
    });
  return refreshing;
}

/** Opens a link: within this app at once, others are the phone's. */
async function openLink(href: unknown): Promise<unknown> {
  const link = parseAppDeepLink(href);
  if (link === null) throw new Error('invalid_app_link');
  if (link.appId !== pluginId) return askLinks('open', { href: link.href });
  const { action, fallback } = resolveAppDeepLink(link, contract);
  if (action === null) return { ok: true, status: 'open_requested', deliveryId: null, ...(fallback === undefined ? {} : { fallback }) };
  prune();
  if (isFull()) throw new Error('app_link_queue_full');
  const createdAt = Date.now();
  const deliveryId = `local-${createdAt}-${++lastOwn}`;
  ownLinks.add(deliveryId);
  receive(link, action, deliveryId, createdAt, createdAt + KEPT_MS);
  return { ok: true, status: 'queued', deliveryId };
}

function onIntent(action: string, handler: unknown): () => void {
  if (typeof handler !== 'function') throw new Error('An intent handler must be a function');
  const own = handler as Handler;
  handlers.set(action, own);
  void drain();
  void refresh();
  return () => {
    if (handlers.get(action) === own) handlers.delete(action);
  };
}

function registerViews(views: object): () => void {
  const own = new Map(Object.entries(views) as [string, unknown][]);
  return onIntent('view', ({ params }: AppLinkDelivery, context: Context) => {
    const show = own.get(textOr(params['page'], ''));
    if (typeof show !== 'function') throw new Error('view_handler_missing');
    return (show as (params: AppDeepLink['params'], context: Context) => unknown)(params, context);
  });
}

/** What lies on the web; null for the page's own site, and for what is no address. */
function webAddress(href: string): string | null {
  try {
    const { protocol, origin, href: address } = new URL(href, document.baseURI);
    return /^https?:$/.test(protocol) && origin !== location.origin ? address : null;
  } catch {
    return null;
  }
}

/** The page itself can go nowhere else: other apps, and what lies on the web, are the phone's to open. */
function openTapped(event: MouseEvent): void {
  const href = event.target instanceof Element ? event.target.closest('a[href]')?.getAttribute('href') : undefined;
  if (typeof href !== 'string' || event.defaultPrevented || event.button !== 0) return;
  const url = webAddress(href);
  if (url === null && !/^orvo-app:/i.test(href)) return;
  event.preventDefault();
  const opened = url === null ? openLink(href) : ask('openURL', { url });
  opened.catch((error: unknown) => {
    emit('orvo.link.error', { error: String(error) });
  });
}

export function startLinks(): void {
  document.addEventListener('click', openTapped);
  const linkResults = () => outcomes.map((outcome) => ({ ...outcome }));
  Object.assign(window, { __ORVO_APP_LINK_RUNTIME__: { receive: take, refresh, open: openLink, results: linkResults } });
  if (!isOpenToOthers) return;
  const link = (action?: string, params?: Record<string, string>) => buildAppDeepLink(pluginId, action, params);
  const removeIntent = (action: string) => handlers.delete(action);
  Object.assign(window, { OrvoBridge: { openLink, link, appLink: buildAppDeepLink, linkResults, onIntent, removeIntent, registerViews } });
}
