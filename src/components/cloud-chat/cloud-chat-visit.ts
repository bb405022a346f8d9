// What stands on the page of the cloud chat from its opening until it is left.
//
//   begins ──▶ nothing ──▶ the chosen chat with its draft ──▶ whatever its buttons do
//
// Another chat, or leaving, ends what was begun before: nothing of it is shown or told. What was saved stays.
import { createStore } from 'zustand/vanilla';
import type { CloudChatLine, CloudChats } from '../../features/control-plane/cloud-chat/cloud-chats';
import { isAnswered, type CloudChatRecord } from '../../features/control-plane/cloud-chat/model/record';
import { formatSessionTargetKey, type SessionTarget } from '../../features/control-plane/core/session-target';
import type { Drafts } from '../../features/control-plane/prompts/drafts/create-drafts';

interface VisitState {
  readonly record: CloudChatRecord | null;
  readonly text: string;
  readonly chats: readonly CloudChatLine[];
  readonly busy: boolean;
  readonly failed: boolean;
}

interface VisitOptions {
  readonly chats: CloudChats;
  readonly drafts: Pick<Drafts, 'loadComposerDraft' | 'openAutosave'>;
  /** Under whom drafts are kept. */
  readonly owner: string;
}

interface Turn {
  readonly signal: AbortSignal;
  readonly isCurrent: () => boolean;
}

const nothing: VisitState = { record: null, text: '', chats: [], busy: false, failed: false };

export type CloudChatVisit = ReturnType<typeof createCloudChatVisit>;

export function createCloudChatVisit({ chats, drafts, owner }: VisitOptions) {
  const store = createStore<VisitState>(() => nothing);
  const { getState: state, setState: set } = store;
  const autosave = drafts.openAutosave();
  let life: AbortController | undefined;
  /** Another chat is another turn. */
  let turn = 0;

  const turnOf = (visit: AbortController): Turn => {
    const own = turn;
    return { signal: visit.signal, isCurrent: () => !visit.signal.aborted && turn === own };
  };
  const write = (text: string) => {
    const { record } = state();
    const visit = life;
    set({ text });
    if (record === null || visit === undefined) return;
    const selection = { start: text.length, end: text.length };
    autosave.update(owner, formatSessionTargetKey(record.target), { text, attachments: [], selection }).catch(() => {
      if (!visit.signal.aborted) set({ failed: true });
    });
  };
  /** A text that was answered meanwhile would be sent a second time. */
  const settle = () => {
    const { record, text } = state();
    if (record !== null && isAnswered(record, text)) write('');
  };
  const open = async (record: CloudChatRecord, { isCurrent }: Turn) => {
    await autosave.flush();
    const draft = await drafts.loadComposerDraft(owner, formatSessionTargetKey(record.target));
    if (!isCurrent()) return;
    set({ record, text: draft?.text ?? '' });
    settle();
  };
  const list = async ({ signal, isCurrent }: Turn) => {
    const lines = await chats.listCloudChats(signal);
    if (isCurrent()) set({ chats: lines });
  };
  const attempt = async (now: Turn, work: () => Promise<unknown>) => {
    try {
      await work();
    } catch {
      if (now.isCurrent()) set({ failed: true });
    }
  };

  /** Work on the open chat, or towards another one. Only stopping an answer is possible while something else runs. */
  const act = async (kind: 'another chat' | 'this chat' | 'stop', work: (now: Turn) => Promise<unknown>) => {
    if (life === undefined || (state().busy && kind !== 'stop')) return;
    if (kind === 'another chat') turn++;
    const now = turnOf(life);
    set({ failed: false, ...(kind !== 'stop' && { busy: true }) });
    await attempt(now, async () => {
      await work(now);
      if (now.isCurrent()) await list(now);
    });
    if (now.isCurrent() && kind !== 'stop') set({ busy: false });
  };
  const onThisChat = (
    kind: 'this chat' | 'stop',
    work: (target: SessionTarget, signal: AbortSignal, show: (record: CloudChatRecord) => void) => Promise<unknown>,
  ) => {
    const { record } = state();
    if (record === null) return Promise.resolve();
    return act(kind, ({ signal, isCurrent }) =>
      work(record.target, signal, (saved) => {
        if (!isCurrent()) return;
        const wasPending = state().record?.pending !== undefined;
        set({ record: saved });
        // Later the same words are a new message.
        if (wasPending) settle();
      }),
    );
  };

  return {
    store,
    write,
    async begin() {
      life?.abort();
      life = new AbortController();
      turn++;
      set(nothing);
      const now = turnOf(life);
      await attempt(now, async () => {
        const record = await chats.openCloudChat(null, now.signal);
        if (record !== null) await open(record, now);
        await list(now);
      });
    },
    /** Stops what is under way; what was written is saved. */
    end() {
      life?.abort();
      life = undefined;
      autosave.flush().catch(() => undefined);
    },
    create: () =>
      act('another chat', async (now) => {
        const record = await chats.createCloudChat(now.signal);
        if (now.isCurrent()) set({ record, text: '' });
      }),
    open: (target: SessionTarget) =>
      act('another chat', async (now) => {
        const record = await chats.openCloudChat(target, now.signal);
        if (record !== null) await open(record, now);
      }),
    send: () => onThisChat('this chat', (target, signal, show) => chats.sendToCloudChat(target, state().text, signal, show)),
    refresh: () => onThisChat('this chat', chats.refreshCloudChat),
    cancel: () => onThisChat('stop', chats.cancelCloudChat),
  };
}
