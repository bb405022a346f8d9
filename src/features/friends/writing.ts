// What somebody writes to other people: it stands there until it has arrived, also when its page is left or the app ends meanwhile.
import { createStore } from 'zustand/vanilla';
import { codedError } from '../../../lib/coded-error';
import { fieldsOf, isText, listOf } from '../../../lib/json';
import type { Drafts } from '../control-plane/prompts/drafts/create-drafts';
import type { Attempt, LastTry } from './write-once';

interface WritingState {
  readonly text: string;
  /** Whom it is meant for in a group, where that was chosen by a touch. */
  readonly targets: readonly string[];
  readonly isSending: boolean;
}

export type Writing = ReturnType<typeof createWriting>;

interface WritingOptions {
  readonly drafts: Pick<Drafts, 'loadComposerDraft' | 'openAutosave' | 'subscribeComposerDraft'>;
  /** Under whom, and under which name, it is kept. */
  readonly owner: string;
  readonly key: string;
}

const union = (one: readonly string[], other: readonly string[]) => [...new Set([...one, ...other])];

export function createWriting({ drafts, owner, key }: WritingOptions) {
  const store = createStore<WritingState>(() => ({ text: '', targets: [], isSending: false }));
  const { getState: state, setState: set } = store;
  const autosave = drafts.openAutosave();
  let last: Attempt | null = null;
  /** Whom the text on its way is for, and where in the field it stands while its user writes on. */
  let sentTo: readonly string[] = [];
  let sent: Place | null = null;

  const save = () => {
    const { text, targets } = state();
    const beside = { targets: union(sentTo, targets), last };
    const selection = { start: text.length, end: text.length };
    return autosave.update(owner, key, { text, attachments: [], selection, beside }).catch(() => undefined);
  };
  const flush = () => autosave.flush().catch(() => undefined);
  const load = async () => {
    const draft = await drafts.loadComposerDraft(owner, key);
    if (draft === null) return;
    const { targets, last: kept } = fieldsOf(draft.beside);
    last ??= isAttempt(kept) ? kept : null;
    // Whoever was quicker has written on.
    edit({ text: draft.text + state().text, targets: union(listOf(targets).filter(isText), state().targets) });
  };
  const take = (change: Partial<WritingState>) => {
    sent &&= placeAfter(sent, state().text, change.text ?? state().text);
    set(change);
  };
  const edit = (change: Partial<WritingState>) => {
    take(change);
    void save();
  };
  const loaded = load().catch(() => undefined);
  const catchUp = async () => {
    await loaded;
    await autosave.flush();
    const { text } = state();
    const draft = await drafts.loadComposerDraft(owner, key);
    if (state().text !== text) return;
    take({ text: draft?.text ?? '' });
    // While a text is on its way, only this page knows whom it is for.
    if (state().isSending) return;
    const { targets, last: kept } = fieldsOf(draft?.beside);
    last = isAttempt(kept) ? kept : null;
    set({ targets: listOf(targets).filter(isText) });
  };
  /** What was typed meanwhile stays, in front of it or behind it. */
  const withoutSent = () => {
    const { text } = state();
    return sent === null ? text : text.slice(0, sent.start) + text.slice(sent.end).trimStart();
  };

  const lastTry: LastTry = {
    get: () => last,
    async set(attempt) {
      const before = last;
      last = attempt;
      // What was sent goes together with its try: alone it would look as if it had still to go out.
      if (attempt === null) return;
      void save();
      try {
        await autosave.flush();
      } catch (cause) {
        last = before;
        void save();
        throw codedError('try_not_kept', { cause });
      }
    },
  };
  return {
    store,
    lastTry,
    loaded,
    flush,
    /** While it is shown: what another page of the app writes or sends here stands here, too. The result ends that. */
    follow(): () => void {
      const look = () => void catchUp().catch(() => undefined);
      look();
      return drafts.subscribeComposerDraft(owner, key, look);
    },
    write(text: string) {
      edit({ text });
    },
    /** The text names somebody who is meant. */
    mention(text: string, target: string) {
      edit({ text, targets: union(state().targets, [target]) });
    },
    /** One can go on writing meanwhile; that belongs to the next one. */
    async send(begin: (text: string, targets: readonly string[]) => Promise<unknown>): Promise<void> {
      const { text: written, targets, isSending } = state();
      const text = written.trim();
      if (text === '' || isSending) return;
      sentTo = targets;
      const start = written.indexOf(text);
      sent = { start, end: start + text.length };
      set({ targets: [], isSending: true });
      try {
        await begin(text, targets);
        set({ text: withoutSent() });
      } catch (error) {
        set({ targets: union(targets, state().targets) });
        throw error;
      } finally {
        sentTo = [];
        sent = null;
        edit({ isSending: false });
      }
    },
    /** Once the conversation has been read, it may show that the last try has arrived after all. */
    settle(hasArrived: (attempt: Attempt) => boolean) {
      if (last === null || state().isSending || !hasArrived(last)) return;
      const isSame = state().text.trim() === last.text;
      last = null;
      edit(isSame ? { text: '', targets: [] } : {});
    },
  };
}

interface Place {
  readonly start: number;
  readonly end: number;
}

/** Where a piece of a text stands after an edit; null once that has touched the piece itself. */
function placeAfter({ start, end }: Place, before: string, after: string): Place | null {
  const most = Math.min(before.length, after.length);
  let head = 0;
  while (head < most && before[head] === after[head]) head++;
  if (head >= end) return { start, end };
  let tail = 0;
  while (tail < most - head && before[before.length - 1 - tail] === after[after.length - 1 - tail]) tail++;
  const longer = after.length - before.length;
  return before.length - tail <= start ? { start: start + longer, end: end + longer } : null;
}

function isAttempt(value: unknown): value is Attempt {
  const { text, way, key, before } = fieldsOf(value);
  return [text, way, key].every(isText) && Array.isArray(before) && before.every(isText);
}

const open = new WeakMap<WritingOptions['drafts'], { readonly owner: string; readonly writings: Map<string, Writing> }>();

/** The same one whenever somebody comes back: what they have sent may still be on its way. */
export function writingOf({ drafts, owner, key }: WritingOptions): Writing {
  const known = open.get(drafts);
  const { writings } = known?.owner === owner ? known : { writings: new Map<string, Writing>() };
  open.set(drafts, { owner, writings });
  const writing = writings.get(key) ?? createWriting({ drafts, owner, key });
  writings.set(key, writing);
  return writing;
}
