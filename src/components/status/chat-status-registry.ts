// The app's passing states in one place: surfaces publish notices, the most important one shows on exactly one host.
//
// What was published for an earlier account, computer or page never shows: each change of them opens a new epoch, and only
// leases of the present epoch count.
import { createListeners } from '../../../lib/listeners';

export type ChatStatusKind = 'error' | 'offline' | 'progress' | 'run' | 'info';

interface ChatStatusAction {
  readonly label: string;
  readonly onPress: () => unknown;
  /** It only takes the notice away. */
  readonly closes?: boolean;
}

export interface ChatStatusNotice {
  readonly kind: ChatStatusKind;
  /** Default: by kind, an error first. */
  readonly priority?: number;
  /** One line. A blank text is no notice. */
  readonly text: string;
  readonly details?: string;
  readonly actions?: readonly ChatStatusAction[];
  readonly ticker?: string;
  readonly tokens?: string;
  /** Milliseconds since the Unix epoch. */
  readonly sinceMs?: number;
  readonly elapsedMs?: number;
  readonly tickMs?: number;
}

export interface ChatStatusSurface {
  readonly surface: string;
  readonly sessionId?: string | undefined;
  /** A surface beneath the visible page stays mounted, but is not active. */
  readonly active: boolean;
  /** How many modals a host lies in. */
  readonly depth?: number | undefined;
}

/** The right of one mounted surface to publish, as long as the epoch lasts that it was drawn in. */
export interface ChatStatusLease extends ChatStatusSurface {
  readonly epoch: number;
}

export interface ChatStatusEntry {
  readonly lease: ChatStatusLease;
  readonly notice: ChatStatusNotice;
  readonly revision: number;
}

/** The root window's host has no lease, a modal's host has its own. */
export interface ChatStatusHost {
  readonly epoch: number;
  readonly lease?: ChatStatusLease;
}

export interface ChatStatusRegistry {
  /** Adopts who is signed in, on which computer, and the page in front. */
  bind(owner: string, route: string, notify?: boolean): void;
  notify(): void;
  epoch(): number;
  route(): string;
  subscribe(listener: () => void): () => void;
  activate(lease: ChatStatusLease): void;
  retire(lease: ChatStatusLease): void;
  isCurrent(lease: ChatStatusLease): boolean;
  /** False when the lease is no longer current. An equal notice replaces the old one without telling anybody. */
  publish(lease: ChatStatusLease, notice: ChatStatusNotice | null): boolean;
  modalHost(lease: ChatStatusLease): void;
  select(host: ChatStatusHost): ChatStatusEntry | null;
  /** Runs one action of the entry in front. False when it was refused, or its failure no longer matters. */
  invoke(host: ChatStatusHost, entry: ChatStatusEntry, index: number): Promise<boolean>;
}

const priorities: Readonly<Record<ChatStatusKind, number>> = { error: 100, offline: 80, progress: 60, run: 30, info: 10 };
/** An error with a way on stands above one that only tells; what merely waits stands below both. */
const ONLY_TOLD = 95;

function priorityOf({ kind, priority, actions = [] }: ChatStatusNotice): number {
  const isTold = kind === 'error' && actions.every(({ closes }) => closes);
  return priority ?? (isTold ? ONLY_TOLD : priorities[kind]);
}

function signatureOf(notice: ChatStatusNotice): string {
  const { kind, priority, text, details, actions, ticker, tokens, sinceMs, elapsedMs, tickMs } = notice;
  return JSON.stringify([kind, priority, text, details, actions?.map(({ label }) => label), ticker, tokens, sinceMs, elapsedMs, tickMs]);
}

export function createChatStatusRegistry(): ChatStatusRegistry {
  const alive = new Set<ChatStatusLease>();
  const entries = new Map<ChatStatusLease, { lease: ChatStatusLease; notice: ChatStatusNotice; revision: number }>();
  /** With the order of their opening. */
  const modalHosts = new Map<ChatStatusLease, number>();
  const lastAction = new WeakMap<ChatStatusLease, number>();
  const listeners = createListeners<void>();
  let bound = { owner: '', route: '' };
  let epoch = 0;
  let counter = 0;

  const notify = () => {
    listeners.tell();
  };
  const isCurrent = (lease: ChatStatusLease) => lease.epoch === epoch && lease.active && alive.has(lease);

  const topModalHost = () => {
    let top: ChatStatusLease | undefined;
    for (const [lease, opened] of modalHosts) {
      if (!isCurrent(lease)) continue;
      const deeper = (lease.depth ?? 0) - (top?.depth ?? 0);
      if (top === undefined || deeper > 0 || (deeper === 0 && opened > (modalHosts.get(top) ?? 0))) top = lease;
    }
    return top;
  };
  const isHostActive = (host: ChatStatusHost) => host.epoch === epoch && topModalHost() === host.lease;

  const select = (host: ChatStatusHost) => {
    if (!isHostActive(host)) return null;
    let chosen: ChatStatusEntry | null = null;
    for (const entry of entries.values()) {
      if (!isCurrent(entry.lease)) continue;
      const more = chosen === null ? 1 : priorityOf(entry.notice) - priorityOf(chosen.notice) || entry.revision - chosen.revision;
      if (more > 0) chosen = entry;
    }
    return chosen;
  };

  return {
    notify,
    isCurrent,
    select,
    epoch: () => epoch,
    route: () => bound.route,
    bind(owner, route, tell = true) {
      if (owner === bound.owner && route === bound.route) return;
      bound = { owner, route };
      epoch++;
      entries.clear();
      modalHosts.clear();
      if (tell) notify();
    },
    subscribe: (listener) => listeners.add(listener),
    activate(lease) {
      if (lease.epoch === epoch) alive.add(lease);
    },
    retire(lease) {
      alive.delete(lease);
      const held = entries.delete(lease);
      if (modalHosts.delete(lease) || held) notify();
    },
    publish(lease, notice) {
      if (!isCurrent(lease)) return false;
      const entry = entries.get(lease);
      if (notice !== null && notice.text.trim() !== '') {
        if (entry !== undefined && signatureOf(entry.notice) === signatureOf(notice)) {
          entry.notice = notice;
          return true;
        }
        entries.set(lease, { lease, notice, revision: ++counter });
      } else if (!entries.delete(lease)) return true;
      notify();
      return true;
    },
    modalHost(lease) {
      modalHosts.set(lease, ++counter);
      notify();
    },
    async invoke(host, entry, index) {
      const { lease, notice } = entry;
      const action = select(host) === entry ? notice.actions?.[index] : undefined;
      if (action === undefined) return false;
      const number = ++counter;
      lastAction.set(lease, number);
      try {
        await action.onPress();
        return true;
      } catch (error) {
        if (isCurrent(lease) && lastAction.get(lease) === number) throw error;
        return false;
      }
    },
  };
}
