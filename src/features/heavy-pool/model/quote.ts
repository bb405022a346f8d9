// What a transfer through the paid pool costs. Amounts are whole micro-yuan.
import { fieldsOf, isName, isWhole } from '../../../../lib/json';
import { deviceCopy } from '../../control-plane/core/copy/copy';

export interface HeavyQuoteView {
  readonly totalMicroYuan: number;
  /** The trial allowance covers it. */
  readonly isFree: boolean;
  /** To be read before one agrees. */
  readonly lines: readonly string[];
}

const yuan = (microYuan: number) => (microYuan / 1_000_000).toFixed(2);
/** Sizes times prices pass what a number can hold exactly. */
const share = (amount: number, part: number, whole: bigint) => Number((BigInt(amount) * BigInt(part)) / whole);

/** Null for a reply that is no quote for so many bytes; "changed" when the phone comes to another total than the server. */
export function heavyQuoteView(reply: unknown, bytes: number): HeavyQuoteView | 'changed' | null {
  const fields = fieldsOf(reply);
  const { version, baseMicroYuanPerGb: rate, surchargeBps } = fieldsOf(fields['price']);
  const { experienceMicroYuan: experience, monthlyMicroYuan: monthly, paidMicroYuan: paid } = fieldsOf(fields['balance']);
  const { spaceRemainingBytes: remaining, totalMicroYuan } = fields;
  if (fields['bytes'] !== bytes || !isName(version) || !isWhole(totalMicroYuan)) return null;
  if (!isWhole(rate) || !isWhole(surchargeBps) || !isWhole(experience) || !isWhole(monthly) || !isWhole(paid) || !isWhole(remaining))
    return null;
  const base = share(bytes, rate, 1_000_000_000n);
  const surcharge = share(base, surchargeBps, 10_000n);
  const total = base + surcharge;
  if (total !== totalMicroYuan) return 'changed';
  return {
    totalMicroYuan,
    isFree: total <= experience,
    lines: deviceCopy().heavy.quoteLines({
      bytes,
      rate: yuan(rate),
      surchargePct: (surchargeBps / 100).toFixed(0),
      rateTotal: yuan(rate + share(rate, surchargeBps, 10_000n)),
      base: yuan(base),
      surcharge: yuan(surcharge),
      total: yuan(total),
      experience: yuan(experience),
      available: yuan(monthly + experience + paid),
      remaining,
    }),
  };
}
