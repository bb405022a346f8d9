import { fieldsOf, isName, isText, isTime, isWhole, listOf, nameOr, present } from '../../../../lib/json';

/** Whole, and below zero for what is owed or given back. */
export const isAmount = (value: unknown): value is number => Number.isSafeInteger(value);

interface HeavyOrder {
  readonly orderId: string;
  readonly state: string;
  readonly updatedAt: number | string;
  readonly actualBytes: number;
  readonly chargedMicroYuan: number;
}

export interface HeavyStatement {
  readonly experienceMicroYuan: number;
  readonly netMicroYuan: number;
  readonly entries: readonly HeavyOrder[];
  readonly nextCursor?: string;
}

function readOrder(value: unknown): readonly HeavyOrder[] {
  const { orderId, state, updatedAt, actualBytes, chargedMicroYuan } = fieldsOf(value);
  if (!isName(orderId) || !isText(state) || !(isTime(updatedAt) || isText(updatedAt))) return [];
  return isWhole(actualBytes) && isAmount(chargedMicroYuan) ? [{ orderId, state, updatedAt, actualBytes, chargedMicroYuan }] : [];
}

/** Null for a reply that does not say how much there is. */
export function readStatement(reply: unknown): HeavyStatement | null {
  const { experienceMicroYuan, netMicroYuan, entries, nextCursor } = fieldsOf(reply);
  if (!isAmount(experienceMicroYuan) || !isAmount(netMicroYuan)) return null;
  return {
    experienceMicroYuan,
    netMicroYuan,
    entries: listOf(entries).flatMap(readOrder),
    ...present({ nextCursor: nameOr(nextCursor, undefined) }),
  };
}
