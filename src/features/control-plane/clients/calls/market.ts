// The market of mini apps, as the computer relays it.
import { tellUser } from '../../../../../lib/coded-error';
import { fieldsOf, type JsonRecord, numberOr, present, textOr } from '../../../../../lib/json';
import { requireVerdict } from '../../../../../lib/write-or-find';
import { mapMarketItem, mapMarketItems } from '../model/mini-app-records';
import { engineCalls, LONG_CALL_MS } from './engine-caller';

/** For what is only shown: without a direct road it fails at once, and is asked again when there is one. */
const atOnce = { skipDirectWait: true };

/** A market that says no, or that the computer cannot reach: it would look like an empty one. */
function granted(reply: unknown): JsonRecord {
  const fields = fieldsOf(reply);
  if (fields['ok'] === false) throw tellUser(textOr(fields['error'], '') || '应用市场暂不可用');
  return fields;
}

export const marketCalls = engineCalls({
  async marketSearch(pc, q: string) {
    const { query, total, results } = granted(await pc.direct('pcRuntimeClient.marketSearch', { q }, undefined, atOnce));
    return { query: textOr(query, q), total: numberOr(total, 0), results: mapMarketItems(results) };
  },
  async marketDetail(pc, id: string) {
    const { ok, data, error } = fieldsOf(await pc.direct('pcRuntimeClient.marketDetail', { id }, undefined, atOnce));
    const item = ok === true ? mapMarketItem(data) : null;
    if (item?.id !== id) throw tellUser(textOr(error, '') || '未找到该应用');
    return item;
  },
  async marketDiscover(pc) {
    const { ok, data } = granted(await pc.direct('pcRuntimeClient.marketDiscover', {}, undefined, atOnce));
    const { featured, fresh, monthly } = fieldsOf(data);
    return { ok: ok === true, featured: mapMarketItems(featured), fresh: mapMarketItems(fresh), monthly: mapMarketItems(monthly) };
  },
  async marketList(pc) {
    const { ok, data } = fieldsOf(await pc.direct('pcRuntimeClient.marketList', {}, undefined, atOnce));
    const { total, page, limit, items } = fieldsOf(data);
    return {
      ok: ok === true,
      total: typeof total === 'number' ? String(total) : textOr(total, ''),
      page: numberOr(page, 0),
      limit: numberOr(limit, 0),
      items: mapMarketItems(items),
    };
  },
  async marketInstall(pc, id: string) {
    const reply = fieldsOf(await pc.direct('pcRuntimeClient.marketInstall', {}, { id }, { timeoutMs: LONG_CALL_MS }));
    const { ok, version, source, error } = reply;
    return {
      ...present({ error: textOr(error, undefined) }),
      ok: ok === true,
      id: textOr(reply['id'], id),
      version: textOr(version, ''),
      source: textOr(source, ''),
    };
  },
  browseAppSource: async (pc, id: string, path = '', offset = 0) =>
    granted(await pc.direct('pcRuntimeClient.browseAppSource', { id, path, offset }, undefined, atOnce)),
  appReviews: async (pc, id: string) => granted(await pc.direct('pcRuntimeClient.appReviews', { id }, undefined, atOnce)),
  async submitAppReview(pc, id: string, score: number, comment: string) {
    const { ok, error } = requireVerdict(await pc.direct('pcRuntimeClient.submitAppReview', { id }, { score, comment }));
    return { ok: ok === true, error: textOr(error, '') };
  },
});
