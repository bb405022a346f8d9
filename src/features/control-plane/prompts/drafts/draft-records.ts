// How drafts are stored: one record each. When a draft has large pictures, the words written since are kept in a record of their own, so
// that not every key writes the pictures anew. A write counts only once it was read back.
import { sameFact } from '../../../../../lib/same-fact';
import type { ContentCache } from '../../../../platform/content-cache/port';
import { DraftIntegrityError } from '../model/draft-integrity-error';
import { contentOf, decodeDraft, decodeNewerWords, isDraftContent } from './model/composer-draft';
import type { ComposerDraft, DraftContent, NewerWords } from './model/composer-draft';
import { draftPlace } from './model/draft-key';

/** Characters of pictures from which on words are kept beside them. */
const LARGE = 50_000;

const isLarge = ({ attachments }: DraftContent) =>
  attachments.reduce((sum, { inlineDataUrl = '' }) => sum + inlineDataUrl.length, 0) > LARGE;

const wordsPlace = (place: string) => `${place}.words`;

export function createDraftRecords(cache: ContentCache, now: () => number) {
  /** The record that was seen last. Newer words say whether it is still the one on the disk. */
  let latest: { readonly place: string; readonly record: ComposerDraft } | undefined;

  const withWords = async (record: ComposerDraft, place: string): Promise<ComposerDraft | undefined> => {
    const words = decodeNewerWords(await cache.readContentCache(wordsPlace(place)));
    if (words?.record !== record.revision) return undefined;
    const { ownerKey, key, attachments } = record;
    const content = contentOf({ ...words, attachments });
    if (!isDraftContent(content, ownerKey)) throw new DraftIntegrityError();
    return { schema: 1, ownerKey, key, revision: words.revision, savedAt: words.savedAt, ...content };
  };

  /** The next revision after the one that was just read, or the same one of which more is known. */
  const next = (ownerKey: string, key: string, before: ComposerDraft | null, content: DraftContent, isSame = false) => {
    if (!isDraftContent(content, ownerKey)) throw new DraftIntegrityError('draft_payload_invalid');
    const place = draftPlace(ownerKey, key);
    const revision = before === null ? 1 : before.revision + (isSame ? 0 : 1);
    const draft: ComposerDraft = { schema: 1, ownerKey, key, revision, savedAt: now(), ...contentOf(content) };
    const isWords = before !== null && latest?.place === place && sameFact(latest.record.attachments, draft.attachments);
    return { place, draft, record: (isWords && isLarge(draft) && latest?.record) || draft };
  };
  type Next = ReturnType<typeof next>;

  const textsOf = ({ place, draft, record }: Next): readonly (readonly [place: string, value: ComposerDraft | NewerWords])[] => {
    const { revision, savedAt } = draft;
    const { attachments: _, ...words } = contentOf(draft);
    return [
      ...(record === draft ? [[place, draft] as const] : []),
      ...(isLarge(draft) ? [[wordsPlace(place), { record: record.revision, revision, savedAt, ...words }] as const] : []),
    ];
  };

  /** All of them or none. */
  const commit = async (drafts: readonly Next[]) => {
    const texts = new Map(drafts.flatMap(textsOf).map(([place, value]) => [place, JSON.stringify(value)]));
    await cache.writeTogether(texts);
    for (const [place, text] of texts)
      if ((await cache.readContentCache(place)) !== text) throw new DraftIntegrityError('draft_commit_unverified');
    for (const { place, record } of drafts) latest = { place, record };
  };

  return {
    /** Another page of the app has written: its record may have the number of the one that was seen here. */
    forgetLatest(): void {
      latest = undefined;
    },

    async read(ownerKey: string, key: string): Promise<ComposerDraft | null> {
      const place = draftPlace(ownerKey, key);
      const known = latest?.place === place && isLarge(latest.record) ? await withWords(latest.record, place) : undefined;
      if (known !== undefined) return known;
      const text = await cache.readContentCache(place);
      if (text === null) return null;
      const record = decodeDraft(text, ownerKey, key);
      latest = { place, record };
      return (isLarge(record) ? await withWords(record, place) : undefined) ?? record;
    },

    async write(...revision: Parameters<typeof next>): Promise<ComposerDraft> {
      const written = next(...revision);
      await commit([written]);
      return written.draft;
    },
    /** Both of them or none. */
    writeBoth: (one: Parameters<typeof next>, other: Parameters<typeof next>): Promise<void> => commit([next(...one), next(...other)]),

    async remove(ownerKey: string, key: string): Promise<void> {
      const place = draftPlace(ownerKey, key);
      // Words without their record could be taken for those of a later one.
      await cache.deleteContentCache(wordsPlace(place));
      await cache.deleteContentCache(place);
      if ((await cache.readContentCache(place)) !== null) throw new DraftIntegrityError('draft_delete_unverified');
    },
  };
}
