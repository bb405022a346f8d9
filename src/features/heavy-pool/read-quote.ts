import { tellUser } from '../../../lib/coded-error';
import { isWholeUpTo } from '../../../lib/json';
import { POOL } from '../../../shared/heavy-pool/transfer';
import { HEAVY_POOL_SINGLE_MAX_BYTES } from '../control-plane/assets/model/admit-chat-attachment';
import { deviceCopy } from '../control-plane/core/copy/copy';
import { type HeavyAccess, isDone } from './access';
import { heavyQuoteView, type HeavyQuoteView } from './model/quote';

export async function readHeavyQuote(access: HeavyAccess, bytes: number, signal?: AbortSignal): Promise<HeavyQuoteView> {
  const words = deviceCopy().heavy;
  if (!isWholeUpTo(HEAVY_POOL_SINGLE_MAX_BYTES)(bytes)) throw tellUser(words.badQuote);
  const { status, fields } = await access.request(`${POOL}/quote?bytes=${bytes}`, { signal });
  const quote = isDone(status) ? heavyQuoteView(fields, bytes) : null;
  if (quote === null) throw tellUser(words.badQuote);
  if (quote === 'changed') throw tellUser(words.quoteChanged);
  return quote;
}

/** The price may have changed while its user thought about it: then the new one is asked. False when they decline. */
export async function agreeToPrice(
  quote: HeavyQuoteView,
  readAgain: () => Promise<HeavyQuoteView>,
  ask: (quote: HeavyQuoteView) => Promise<boolean>,
): Promise<boolean> {
  for (let asked = quote; ;) {
    if (!(await ask(asked))) return false;
    const now = await readAgain();
    if (now.totalMicroYuan === asked.totalMicroYuan) return true;
    asked = now;
  }
}
