import { fieldsOf, isText, listOf, parseJson } from '../../../../../lib/json';
import type { ContentCache } from '../../../../platform/content-cache/port';
import type { OutboxStore } from '../../storage/outbox-store';
import type { OutboxEntry } from '../model/outbox-entry';
import { isDraftPlace } from './model/draft-key';

function isWrittenBy(accountId: string, draft: string | null): boolean {
  const { ownerKey, text, attachments } = fieldsOf(parseJson(draft));
  const isWritten = (isText(text) && text.trim() !== '') || listOf(attachments).length > 0;
  return isWritten && isText(ownerKey) && listOf(parseJson(ownerKey))[2] === accountId;
}

/** Whether the phone holds something that this account has written and no computer has. */
export async function hasUnsent(
  { cache, loadOutbox }: { readonly cache: ContentCache } & Pick<OutboxStore, 'loadOutbox'>,
  accountId: string,
): Promise<boolean> {
  const isUnsent = ({ scope, ack }: OutboxEntry) =>
    scope?.accountId === accountId && (ack === undefined || ack.status === 'acceptance_unknown');
  if ((await loadOutbox()).some(isUnsent)) return true;
  const places = (await cache.listContentCacheKeys()).filter(isDraftPlace);
  const drafts = await Promise.all(places.map(cache.readContentCache));
  return drafts.some((draft) => isWrittenBy(accountId, draft));
}
