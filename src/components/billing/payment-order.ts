// What can be bought, and an order of it, as the account service tells.
import { fieldsOf, isName, isText, numberOr, textOr, trimmedOf } from '../../../lib/json';
import { hasNoLogin, readUrl } from '../../../lib/read-url';
import { utf8ByteLength } from '../../../lib/utf8';
import { lookupTexts as texts } from './texts';

export type Channel = 'wechat' | 'alipay';

export interface RechargeProduct {
  readonly id: string;
  readonly name: string;
  /** In credits, the bonus included. */
  readonly totalPoints: number;
  readonly bonusPoints: number;
  readonly price: string;
  /** How it can be paid; empty: in any way. */
  readonly channels: readonly string[];
  /** As the App Store names it; empty when it is not sold there. */
  readonly appleProductId: string;
}

export interface PaymentOrder {
  readonly id: string;
  readonly userId: string;
  readonly status: string;
  readonly qrCodeUrl: string;
  readonly amount: string;
  readonly points: number;
}

export function readProducts(list: readonly unknown[]): readonly RechargeProduct[] {
  return list
    .map(fieldsOf)
    .filter(({ id, enabled }) => enabled === true && isName(id))
    .map(({ id, name, totalPoints, bonusPoints, price, channels, appleProductId }) => ({
      id: textOr(id, ''),
      name: textOr(name, ''),
      totalPoints: numberOr(totalPoints, 0),
      bonusPoints: numberOr(bonusPoints, 0),
      price: textOr(price, ''),
      channels: Array.isArray(channels) ? channels.filter(isText) : [],
      appleProductId: trimmedOf(appleProductId),
    }));
}

export const allowsChannel = (product: RechargeProduct | null, channel: Channel) =>
  product === null || product.channels.length === 0 || product.channels.includes(channel);

/** Null for a reply that is no order: it could neither be paid nor asked for again. */
export function readOrder(reply: unknown): PaymentOrder | null {
  const { id, userId, status, qrCodeUrl, amount, points } = fieldsOf(reply);
  if (!isName(id)) return null;
  return {
    id,
    userId: textOr(userId, ''),
    status: textOr(status, ''),
    qrCodeUrl: trimmedOf(qrCodeUrl),
    amount: textOr(amount, ''),
    points: numberOr(points, 0),
  };
}

/** How many bytes fit into a code. */
const LONGEST_CODE = 2331;

/** Without a payment service behind it an order comes with an address that no payment app knows. */
export const hasRenderablePaymentQRCode = ({ qrCodeUrl }: PaymentOrder) =>
  qrCodeUrl !== '' && !qrCodeUrl.startsWith('orvo-pay://') && utf8ByteLength(qrCodeUrl) <= LONGEST_CODE;

export const isPaymentOrderSettled = ({ status }: PaymentOrder) => status === 'credited' || status === 'paid';

/** Only a plain web address is opened in the name of the payment support. */
export function configuredSupportUrl(text: string): string | null {
  const url = text.startsWith('https://') ? readUrl(text) : null;
  return url?.protocol === 'https:' && url.host !== '' && hasNoLogin(url) ? url.href : null;
}

export function paymentOrderStatusText(order: PaymentOrder): string {
  if (isPaymentOrderSettled(order)) return texts.paid;
  if (order.status === 'expired') return texts.expired;
  return order.status === 'cancelled' || order.status === 'canceled' ? texts.cancelled : texts.unpaid;
}
