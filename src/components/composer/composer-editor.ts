// What stands in the composer, and the saved draft behind it.
//
//   a visit begins ──▶ empty, the draft is read ──▶ its content ──every edit──▶ saved
//
// What comes back after a wait counts only for the visit in which it was begun, and never over what was written since. A draft
// that cannot be read is not written over before the user writes something new.
import { createStore } from 'zustand/vanilla';
import { present } from '../../../lib/json';
import { sameFact } from '../../../lib/same-fact';
import type { Drafts } from '../../features/control-plane/prompts/drafts/create-drafts';
import type { ComposerDraft, DraftContent } from '../../features/control-plane/prompts/drafts/model/composer-draft';
import { applyDraftChange } from '../../features/control-plane/prompts/drafts/model/draft-change';
import type { DraftNews } from '../../features/control-plane/prompts/drafts/model/draft-change';
import { createDraftLoadGuard } from '../../features/control-plane/prompts/drafts/model/draft-load-guard';
import { composerAttachmentKey } from '../../features/control-plane/prompts/model/composer-attachment';
import type { DraftSelection } from '../../features/control-plane/prompts/model/draft-selection';
import { placeNamed } from '../../features/control-plane/prompts/model/file-place';
import { reasonOf } from './composer-errors';
import { composerTexts as texts } from './texts';

type Selection = DraftContent['selection'];
type Nonce = number | string;

/** Names the stored draft that is edited. */
export interface DraftContext {
  readonly ownerKey: string;
  readonly key: string;
}

export interface EditorState extends DraftContent {
  /** Whose content this is. For any other draft the composer shows nothing. */
  readonly scope: string;
  /** The draft is being read; for that moment nothing can be written. */
  readonly loading: boolean;
  readonly sending: 'no' | 'preparing' | 'waiting';
  /** Where the cursor has to go, because not the user has moved it. */
  readonly moved: Selection | null;
}

/** What the editor is told with every drawing. */
export interface EditorProps {
  readonly context: DraftContext | null;
  readonly focused: boolean;
  /** The model and thinking level to save with the draft. */
  readonly draftSelection?: DraftSelection | undefined;
  readonly injectText?: { readonly text: string; readonly nonce: Nonce } | undefined;
  readonly onDraftRestored?: ((draft: ComposerDraft) => void) | undefined;
  /** `holdingUp`: the files without which the rest can go at once. */
  readonly report: (text: string, holdingUp?: DraftContent['attachments']) => void;
}

export const scopeOf = (context: DraftContext | null): string => JSON.stringify([context?.ownerKey ?? null, context?.key ?? null]);

const nothing = { text: '', attachments: [], selection: { start: 0, end: 0 }, moved: null } as const;
/** The computer may have forgotten the files of a saved draft: they are brought again, except those that would be paid for again. */
const broughtAgain = (attachments: DraftContent['attachments']) =>
  attachments.map((one) => (one.localRef === undefined || placeNamed(one.stagingId) === 'relay' ? one : { ...one, needsRestage: true }));

const nowhere: EditorProps = { context: null, focused: false, report: () => undefined };

export type ComposerEditor = ReturnType<typeof createComposerEditor>;

export function createComposerEditor(drafts: Drafts) {
  const store = createStore<EditorState>(() => ({ ...nothing, scope: '', loading: false, sending: 'no' }));
  const { getState: state, setState: set } = store;
  const guard = createDraftLoadGuard();
  const autosave = drafts.openAutosave();
  let props = nowhere;
  /** The draft in front of the user. */
  let visited: string | undefined;
  let endVisit = () => undefined as void;
  /** What stands there is the draft's, or newer: it may be saved. */
  let loaded = false;
  /** Nothing that the user has written is still on its way to the draft. */
  let kept = true;
  let injectedText: Nonce | undefined;

  const isCurrentScope = (scope: string) => scopeOf(props.context) === scope;

  const snapshot = (): DraftContent => {
    const { text, attachments, selection, draftSelection: restored } = state();
    const start = Math.max(0, Math.min(selection.start, text.length));
    const end = Math.max(start, Math.min(selection.end, text.length));
    return { text, attachments, selection: { start, end }, ...present({ draftSelection: props.draftSelection ?? restored }) };
  };

  const save = async () => {
    const { context, focused } = props;
    if (context === null || !focused || !loaded) return;
    const scope = scopeOf(context);
    kept = false;
    try {
      await autosave.update(context.ownerKey, context.key, snapshot());
      kept = true;
    } catch (error) {
      if (isCurrentScope(scope)) props.report(texts.draftNotSaved(reasonOf(error)));
    }
  };

  const edit = (change: Partial<EditorState>) => {
    loaded = true;
    guard.edited();
    set({ ...change, loading: false });
    return save();
  };

  const insert = (text: string) => {
    if (text === '') return;
    const { text: before, selection } = snapshot();
    const end = selection.start + text.length;
    const cursor = { start: end, end };
    void edit({ text: before.slice(0, selection.start) + text + before.slice(selection.end), selection: cursor, moved: cursor });
  };

  /** Settles when no prompt is being saved. Until then the composer shows it as it was sent. */
  const promptSaved = async () => {
    if (state().sending !== 'waiting') return;
    await new Promise<void>((resolve) => {
      const leave = store.subscribe(({ sending }) => {
        if (sending === 'waiting') return;
        leave();
        resolve();
      });
    });
  };

  /** Another page of the app has changed the same draft, or sent it: this one shows what it is now. */
  const follow = async (context: DraftContext): Promise<void> => {
    const token = guard.capture();
    await promptSaved();
    const draft = await drafts.loadComposerDraft(context.ownerKey, context.key);
    if (!guard.sameOwner(token) || !kept) return;
    // Somebody was quicker.
    if (!guard.current(token) || state().sending === 'waiting') return follow(context);
    const { text, attachments, selection } = draft ?? nothing;
    const isSame =
      text === state().text && sameFact(attachments.map(composerAttachmentKey), state().attachments.map(composerAttachmentKey));
    if (isSame) return;
    // Whoever has written it saves it: from here it could only be older.
    loaded = false;
    // A send under way here meant something else.
    guard.edited();
    set({ text, attachments: broughtAgain(attachments), selection, moved: selection });
  };

  /** Others change the draft too. While it is being read, the answer will hold what they have done. */
  const hear = (change: DraftNews, context: DraftContext) => {
    if (state().loading) return;
    if (change.kind === 'sent') {
      // Whoever comes back while a prompt is being saved has found its draft once more, and may have begun to send it.
      if (state().sending === 'preparing') guard.edited();
      if (state().text === change.text) set({ ...nothing, attachments: change.staying });
      return;
    }
    if (change.kind === 'elsewhere' || (change.kind !== 'staged' && state().sending === 'waiting')) {
      follow(context).catch(() => undefined);
      return;
    }
    const { text, attachments, selection } = applyDraftChange(state(), change, context.ownerKey);
    // What has come to the computer is still the same attachment, also for a send under way.
    if (change.kind === 'staged') set({ attachments });
    else void edit({ text, attachments, selection, moved: selection });
  };

  const load = async ({ ownerKey, key }: DraftContext) => {
    const token = guard.capture();
    try {
      const draft = await drafts.loadComposerDraft(ownerKey, key);
      if (!guard.current(token)) return;
      loaded = true;
      if (draft === null) {
        set({ loading: false });
        return;
      }
      const { text, selection, draftSelection } = draft;
      set({
        text,
        selection,
        attachments: broughtAgain(draft.attachments),
        moved: selection,
        loading: false,
        ...present({ draftSelection }),
      });
      props.onDraftRestored?.(draft);
    } catch (error) {
      if (!guard.current(token)) return;
      set({ loading: false });
      props.report(texts.draftUnreadable(reasonOf(error)));
    }
  };

  const beginVisit = (context: DraftContext | null) => {
    loaded = context === null;
    kept = true;
    const { sending } = state();
    store.setState({ ...nothing, scope: scopeOf(context), loading: context !== null, sending }, true);
    if (context === null) return;
    const leave = drafts.subscribeComposerDraft(context.ownerKey, context.key, (change) => {
      hear(change, context);
    });
    endVisit = () => {
      leave();
      autosave.flush().catch(() => undefined);
    };
    void load(context);
  };

  const editor = {
    store,

    /** Takes over what a drawing says: another draft, the focus, and content that somebody hands in. */
    place(next: EditorProps): void {
      const before = props;
      props = next;
      const { context, focused, draftSelection, injectText } = next;
      guard.setScope(context?.ownerKey ?? null, focused ? (context?.key ?? null) : null);
      const visit = focused ? scopeOf(context) : undefined;
      if (visit !== visited) {
        visited = visit;
        endVisit();
        endVisit = () => undefined;
        if (focused) beginVisit(context);
      } else if (
        !sameFact(draftSelection, before.draftSelection) &&
        state().sending === 'no' &&
        (state().text !== '' || state().attachments.length > 0)
      )
        void save();
      // A draft that is still being read would be lost under it.
      if (injectText !== undefined && injectText.nonce !== injectedText && !state().loading) {
        injectedText = injectText.nonce;
        insert(injectText.text);
      }
    },

    /** The composer goes away. `report` hears of what is still on its way into the draft. */
    leave(report = props.report): void {
      editor.place({ ...props, focused: false, report });
    },

    /** The user has written. `isMoved`: the cursor is not where the key has left it. */
    write(text: string, cursor: number, isMoved = false): void {
      if (state().sending !== 'no' || !props.focused) return;
      const selection = { start: cursor, end: cursor };
      void edit({ text, selection, moved: isMoved ? selection : null });
    },

    select(selection: Selection): void {
      const { sending, selection: before, moved } = state();
      if (sending !== 'no' || !props.focused) return;
      const isSame = selection.start === before.start && selection.end === before.end;
      if (isSame && moved === null) return;
      set({ selection, moved: null });
      if (!isSame) void save();
    },

    /** Saves at once what still waits. */
    async flush(failure: (reason: string) => string): Promise<void> {
      const { scope } = state();
      try {
        await autosave.flush();
      } catch (error) {
        if (isCurrentScope(scope)) props.report(failure(reasonOf(error)));
      }
    },

    /** For whoever sends or attaches. */
    desk: {
      props: () => props,
      guard,
      snapshot,
      edit,
      insert,
      save,
      flush: autosave.flush,
      isCurrentScope,
      /** In memory only: the stored draft goes with its prompt. */
      clear(staying: DraftContent['attachments'] = []): void {
        set({ ...nothing, attachments: staying });
      },
    },
  };
  return editor;
}
