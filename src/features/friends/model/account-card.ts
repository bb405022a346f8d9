// Cards that the account service keeps: what they are, what they say, and what can be done with them. Their content is the sender's.
import { fieldsOf, idOf, isNumber, isRecord, parseJson, textOr, type JsonRecord, trimmedOf } from '../../../../lib/json';
import { entryOf } from '../../../../lib/records';
import { personName } from './person-name';

type CardIcon = 'play' | 'grid' | 'message-circle' | 'paperclip' | 'cpu' | 'user';
interface CardType {
  readonly title: string;
  readonly icon: CardIcon;
  /** What the receiver can do; it leads to the card's address. */
  readonly action?: { readonly label: string; readonly withoutLink: string };
}

const plain: CardType = { title: '消息', icon: 'message-circle' };
const CARD_TYPE_META: Readonly<Record<string, CardType>> = {
  'app-invite': { title: '房间邀请', icon: 'play', action: { label: '加入房间', withoutLink: '房间链接缺失' } },
  'app-share': { title: '推荐应用', icon: 'grid', action: { label: '查看应用', withoutLink: '请前往电脑端 Orvo 应用市场查看该应用' } },
  file: { title: '文件', icon: 'paperclip', action: { label: '保存文件', withoutLink: '文件链接缺失，请前往电脑端 Orvo 查看' } },
  'agent-share': { title: '会话分享', icon: 'cpu', action: { label: '查看会话', withoutLink: '会话链接缺失，请前往电脑端 Orvo 查看' } },
  'contact-card': { title: '名片', icon: 'user' },
  text: plain,
};

export const cardTypeMeta = (type: string): CardType => entryOf(CARD_TYPE_META, type) ?? plain;

function parseCardPayload(payload: unknown): JsonRecord | undefined {
  const parsed = parseJson(textOr(payload, null));
  return isRecord(parsed) ? parsed : undefined;
}

const payloadString = (payload: JsonRecord | undefined, key: string): string => trimmedOf(payload?.[key]);
const payloadAppLabel = (payload: JsonRecord | undefined) => payloadString(payload, 'name') || payloadString(payload, 'app_id');
const personLabel = (payload: JsonRecord | undefined) => payloadString(payload, 'nickname') || payloadString(payload, 'orvo_id');

/** The line that a card has in the list of conversations. */
export function cardSummaryText(type: string, text: unknown, payloadText?: unknown): string {
  const payload = parseCardPayload(payloadText);
  const words = trimmedOf(text);
  const about = (title: string, label: string) => (label === '' ? `[${title}]` : `[${title}: ${label}]`);
  switch (type) {
    case 'app-invite': {
      const label = payloadAppLabel(payload);
      return `[邀你加入${label === '' ? '' : `:${label}`}${words === '' ? '' : ` ${words}`}]`;
    }
    case 'app-share':
      return about('推荐 App', payloadAppLabel(payload));
    case 'file':
      return about('文件', payloadString(payload, 'name'));
    case 'agent-share':
      return '[分享会话]';
    case 'contact-card':
      return about('名片', personLabel(payload));
    default:
      return words || '[消息]';
  }
}

const receipts: Readonly<Record<string, string>> = { read: '已读', accepted: '已接受', declined: '已拒绝', dismissed: '已忽略' };

const cardReceiptText = (status: unknown, expired: boolean) =>
  expired || status === 'expired' ? '已过期' : (entryOf(receipts, textOr(status, '')) ?? '已送达');

export interface AccountCard {
  readonly id: string;
  readonly type: string;
  readonly isOwn: boolean;
  readonly isOver: boolean;
  /** It waits for an answer of the user. */
  readonly isOpen: boolean;
  readonly content: string;
  readonly link: string;
  /** Milliseconds. */
  readonly at: number;
  /** What has become of it; empty while there is nothing to say. */
  readonly receipt: string;
}

/** One record of the service, whose times are in seconds. Null for what has no id. */
export function readAccountCard(record: unknown): AccountCard | null {
  const { id: given, type, text, payload: payloadText, progress, incoming, expired, status, created_at: seconds } = fieldsOf(record);
  const id = idOf(given);
  if (id === '') return null;
  const isOwn = incoming !== true;
  const isOver = expired === true || status === 'expired';
  const payload = parseCardPayload(payloadText);
  const label = { file: payloadString(payload, 'name'), 'contact-card': personLabel(payload), text: '' };
  const kind = textOr(type, '');
  const words = trimmedOf(text);
  const { joined, total } = fieldsOf(parseCardPayload(progress));
  const joinedText = isNumber(joined) && isNumber(total) ? ` · ${joined}/${total} 已加入` : '';
  const isAnswered = status === 'accepted' || status === 'declined';
  return {
    id,
    type: kind,
    isOwn,
    isOver,
    isOpen: !isOwn && !isOver && (status === 'delivered' || status === 'read'),
    content: words || (entryOf(label, kind) ?? payloadAppLabel(payload)),
    link: payloadString(payload, 'url'),
    at: isNumber(seconds) ? seconds * 1000 : 0,
    receipt: isOwn ? cardReceiptText(status, isOver) + joinedText : isOver || isAnswered ? cardReceiptText(status, isOver) : '',
  };
}

/** Of a card that went to several people: how many of them have read it and joined. Null for one that went to a single person. */
export function cardReceiptAggregateText(summary: unknown): string | null {
  const { total_count: total, read_count: read, accepted_count: accepted } = fieldsOf(summary);
  if (!isNumber(total) || total <= 1) return null;
  const parts = [
    ...(isNumber(read) ? [`${read}/${total} 已读`] : []),
    ...(isNumber(accepted) && accepted > 0 ? [`${accepted}/${total} 已加入`] : []),
  ];
  return parts.join('，') || null;
}

/** What somebody is called; an account that is gone has no name. */
export const peerDisplayName = (nickname: string | undefined, remark: string | undefined): string =>
  personName(remark, nickname) || '已注销用户';
