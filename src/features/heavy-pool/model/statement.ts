import { fieldsOf, isName, isText, isTime, isWhole, listOf, present } from '../../../../lib/json';

interface HeavyOrder {
  readonly orderId: string;
  readonly state: string;
  readonly updatedAt: number | string;
  readonly actualBytes: number;
  readonly chargedMicroYuan: number;
}

export interface HeavyStatement {
  readonly experienceMicroYuan: number;
  /** Below zero for what is owed. */
  readonly netMicroYuan: number;
  readonly entries: readonly HeavyOrder[];
  readonly nextCursor?: string;
}

function readOrder(value: unknown): readonly HeavyOrder[] {
  const { orderId, state, updatedAt, actualBytes, chargedMicroYuan } = fieldsOf(value);
  if (!isName(orderId) || !isText(state) || !(isTime(updatedAt) || isText(updatedAt))) return [];
  return isWhole(actualBytes) && isWhole(chargedMicroYuan) ? [{ orderId, state, updatedAt, actualBytes, chargedMicroYuan }] : [];
}

/** Null for a reply that does not say how much there is. */
export function readStatement(reply: unknown): HeavyStatement | null {
  const { experienceMicroYuan, netMicroYuan, entries, nextCursor } = fieldsOf(reply);
  if (!isWhole(experienceMicroYuan) || !Number.isSafeInteger(netMicroYuan)) return null;
  return {
    experienceMicroYuan,
    netMicroYuan: netMicroYuan as number,
    entries: listOf(entries).flatMap(readOrder),
    ...present({ nextCursor: isName(nextCursor) ? nextCursor : undefined }),
  };
}
