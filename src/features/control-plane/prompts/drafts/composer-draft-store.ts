// What the user composes survives every end of the app.
//
//   saved ──edits, changes of others──▶ next revision ──handed to a send, saved with its prompt──▶ gone
//
// All work on one draft runs one piece after another, also when a second page of the app edits it.
import { tellUser } from '../../../../../lib/coded-error';
import { sameFact } from '../../../../../lib/same-fact';
import { sha256HexOfText } from '../../../../../lib/sha256';
import type { ContentCache } from '../../../../platform/content-cache/port';
import type { OtherPages } from '../../../../platform/other-pages/port';
import { composerAttachmentKey } from '../model/composer-attachment';
import type { DraftHandoff } from '../model/draft-handoff';
import { DraftIntegrityError } from '../model/draft-integrity-error';
import type { ComposerAttachment } from '../model/prompt-attachment';
import { promptTexts } from '../texts';
import { createDraftRecords } from './draft-records';
import { decodeDraft, isDraftContent, isEmptyDraft, keyInDraft, sameContent } from './model/composer-draft';
import type { ComposerDraft, DraftContent } from './model/composer-draft';
import { applyDraftChange } from './model/draft-change';
import type { DraftChange, DraftNews } from './model/draft-change';
import { draftPlace, draftPlaceOf, legacyKeyOf } from './model/draft-key';

/** Names a stored draft. */
interface DraftName {
  readonly ownerKey: string;
  readonly key: string;
}

type DraftListener = (news: DraftNews) => void;

export type ComposerDraftStore = ReturnType<typeof createComposerDraftStore>;

const empty: DraftContent = { text: '', attachments: [], selection: { start: 0, end: 0 } };

const holds = (draft: ComposerDraft | null, { text, attachments, staying = [] }: DraftHandoff): boolean =>
  // The prompt was sent without the blanks around it.
  draft?.text.trim() === text.trim() &&
  sameFact(draft.attachments.map(composerAttachmentKey), [...attachments, ...staying].map(composerAttachmentKey));

export function createComposerDraftStore(cache: ContentCache, now: () => number, pages?: OtherPages) {
  const listeners = new Map<string, Set<{ readonly listener: DraftListener }>>();
  const { read, write, writeBoth, remove, forgetLatest } = createDraftRecords(cache, now);
  const inTurn = <T>(place: string, work: () => Promise<T>) => cache.takeTurn(place, work);

  const tellHere = (place: string, news: DraftNews) => {
    for (const { listener } of Array.from(listeners.get(place) ?? [])) {
      try {
        listener(news);
      } catch {
        // The change is saved, whatever somebody makes of it.
      }
    }
  };
  const tell = (place: string, news: DraftNews) => {
    tellHere(place, news);
    pages?.tell(place);
  };
  pages?.subscribe((place) => {
    forgetLatest();
    tellHere(place, { kind: 'elsewhere' });
  });

  /** A draft from before its session was named with its computer: it moves. */
  const migrate = async (ownerKey: string, key: string): Promise<ComposerDraft | null> => {
    const legacyKey = legacyKeyOf(ownerKey, key);
    if (legacyKey === null) return null;
    // Older versions let it lie there when it had moved, and marked that.
    const mark = `${draftPlace(ownerKey, key)}.migrated`;
    const hasMoved = (await cache.readContentCache(mark)) !== null;
    const legacy = await read(ownerKey, legacyKey);
    const draft = legacy === null || hasMoved ? null : await write(ownerKey, key, null, legacy);
    if (legacy !== null) await remove(ownerKey, legacyKey);
    if (hasMoved) await cache.deleteContentCache(mark);
    return draft;
  };

  /** Writes nothing when the draft says this already. One that is gone may not always begin anew. */
  const save = async (ownerKey: string, key: string, content: DraftContent, mayBegin: boolean): Promise<ComposerDraft> => {
    if (ownerKey === '' || key === '' || !isDraftContent(content, ownerKey)) throw new DraftIntegrityError('draft_payload_invalid');
    return inTurn(draftPlace(ownerKey, key), async () => {
      const stored = await read(ownerKey, key);
      if (stored === null && !mayBegin) throw tellUser(promptTexts.sentElsewhere);
      if (stored !== null && sameContent(stored, content)) return stored;
      const saved = await write(ownerKey, key, stored, content);
      pages?.tell(draftPlace(ownerKey, key));
      return saved;
    });
  };

  const store = {
    read,

    async load(ownerKey: string, key: string): Promise<ComposerDraft | null> {
      if (ownerKey === '' || key === '') throw new DraftIntegrityError('draft_identity_invalid');
      return inTurn(draftPlace(ownerKey, key), async () => (await read(ownerKey, key)) ?? migrate(ownerKey, key));
    },

    save: (ownerKey: string, key: string, content: DraftContent): Promise<ComposerDraft> => save(ownerKey, key, content, true),

    /** Changes the draft in place of the composer, which hears of it once it is saved. */
    async applyChange(ownerKey: string, key: string, change: DraftChange): Promise<DraftContent> {
      if (ownerKey === '' || key === '') throw new DraftIntegrityError('draft_payload_invalid');
      const place = draftPlace(ownerKey, key);
      return inTurn(place, async () => {
        const stored = await read(ownerKey, key);
        const content = applyDraftChange(stored ?? empty, change, ownerKey);
        if (sameContent(stored ?? empty, content)) return content;
        // The user has changed nothing: a send that has begun still means this draft.
        await write(ownerKey, key, stored, content, change.kind === 'staged');
        tell(place, change);
        return content;
      });
    },

    /**
     * Takes something out of one draft and into another: whenever the app ends, one of them has it. `without` answers null when it is
     * not there any more; then nothing changes, and the answer is false.
     */
    async pass(
      from: DraftName,
      to: DraftName,
      change: DraftChange,
      without: (draft: DraftContent) => DraftContent | null,
    ): Promise<boolean> {
      const [left, reached] = [from, to].map(({ ownerKey, key }) => draftPlace(ownerKey, key)) as [string, string];
      const work = async () => {
        const [before, there] = [await read(from.ownerKey, from.key), await read(to.ownerKey, to.key)];
        const rest = before && without(before);
        if (rest === null) return false;
        const content = applyDraftChange(there ?? empty, change, to.ownerKey);
        await writeBoth([from.ownerKey, from.key, before, rest], [to.ownerKey, to.key, there, content]);
        if (isEmptyDraft(rest)) await remove(from.ownerKey, from.key);
        tell(left, { kind: 'sent', text: before?.text ?? '', staying: rest.attachments });
        tell(reached, change);
        return true;
      };
      // Another page may do it the other way round.
      const [first, second] = left < reached ? [left, reached] : [reached, left];
      return inTurn(first, () => inTurn(second, work));
    },

    /** Fails when the saved draft is gone: it was sent meanwhile, and does not come back. `staying`: what goes with another prompt. */
    async prepareHandoff(
      ownerKey: string,
      key: string,
      content: DraftContent,
      staying: readonly ComposerAttachment[] = [],
    ): Promise<DraftHandoff> {
      const { attachments } = content;
      const saved = await save(ownerKey, key, { ...content, attachments: [...attachments, ...staying] }, false);
      const { schema: _schema, savedAt: _savedAt, selection: _selection, ...handoff } = saved;
      return staying.length === 0 ? handoff : { ...handoff, attachments, staying };
    },

    /** Whether the draft still says what was handed over. The cursor may have moved. */
    async holds(handoff: DraftHandoff): Promise<boolean> {
      return holds(await store.load(handoff.ownerKey, handoff.key), handoff);
    },

    /** Takes away what was handed over. Answers false, and keeps it, when the user has changed it since. */
    async consume(handoff: DraftHandoff): Promise<boolean> {
      const { ownerKey, key, staying = [] } = handoff;
      const place = draftPlace(ownerKey, key);
      return inTurn(place, async () => {
        const stored = await read(ownerKey, key);
        if (stored === null) return true;
        if (!holds(stored, handoff)) return false;
        // An older version's copy goes first: if the app ended in between, the draft would come back from there.
        const legacyKey = legacyKeyOf(ownerKey, key);
        if (legacyKey !== null) await remove(ownerKey, legacyKey);
        if (staying.length === 0) await remove(ownerKey, key);
        else await write(ownerKey, key, stored, { ...empty, attachments: staying });
        tell(place, { kind: 'sent', text: stored.text, staying });
        return true;
      });
    },

    /** Settles when all work on the draft so far has settled. */
    flush: (ownerKey: string, key: string): Promise<void> => inTurn(draftPlace(ownerKey, key), () => Promise.resolve()),

    subscribe(ownerKey: string, key: string, listener: DraftListener): () => void {
      const place = draftPlace(ownerKey, key);
      const heard = listeners.get(place) ?? new Set();
      const entry = { listener };
      listeners.set(place, heard.add(entry));
      return () => {
        heard.delete(entry);
        if (heard.size === 0 && listeners.get(place) === heard) listeners.delete(place);
      };
    },

    /** Whether the draft of this hashed key still holds the copy of an attachment's bytes. */
    async hasLeaseReference(ownerKey: string, draftKeyHash: string, leaseId: string): Promise<boolean> {
      if (!/^[\da-f]{64}$/.test(draftKeyHash)) throw new DraftIntegrityError('draft_holder_invalid');
      const place = draftPlaceOf(ownerKey, draftKeyHash);
      const text = await inTurn(place, () => cache.readContentCache(place));
      if (text === null) return false;
      const key = keyInDraft(text);
      if (typeof key !== 'string' || sha256HexOfText(key) !== draftKeyHash) throw new DraftIntegrityError('draft_holder_invalid');
      return decodeDraft(text, ownerKey, key).attachments.some(({ localRef }) => localRef?.leaseId === leaseId);
    },
  };
  return store;
}
