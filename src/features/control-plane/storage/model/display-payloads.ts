// When a document that a screen shows is well formed, be it from the network or from an older copy on disk.
import { isFlag, isNumber, isRecord, isText, isWhole, orMissing } from '../../../../../lib/json';
import type { JsonRecord } from '../../../../../lib/json';

type Test = (value: unknown) => boolean;

const isNumberOrNull: Test = (value) => value === null || isNumber(value);
const isOptionalText = orMissing(isText);

const has = (value: unknown, fields: Readonly<Record<string, Test>>): value is JsonRecord =>
  isRecord(value) && Object.entries(fields).every(([field, test]) => test(value[field]));
const isListOf =
  (fields: Readonly<Record<string, Test>>): Test =>
  (value) =>
    Array.isArray(value) && value.every((item) => has(item, fields));
const isCursor: Test = (value) => value === null || isOptionalText(value);

export interface Balance {
  readonly balance: number;
}

export const isBalance = (value: unknown): value is Balance => has(value, { balance: isNumber });

export interface UsageStats {
  readonly range: 'day' | 'week' | 'month';
  readonly generatedAt: number;
  readonly scannedFiles: number;
  readonly since: string;
  readonly totals: {
    readonly input: number;
    readonly output: number;
    readonly cacheRead: number;
    readonly cacheWrite: number;
    readonly tokens: number;
    readonly messages: number;
    readonly costUsd: number | null;
    readonly costCny: number | null;
  };
  readonly byDay: readonly unknown[];
  readonly byModel: readonly {
    readonly model: string;
    readonly tokens: number;
    readonly costCny: number | null;
    readonly costUsd: number | null;
  }[];
}

const usageTotals = {
  input: isNumber,
  output: isNumber,
  cacheRead: isNumber,
  cacheWrite: isNumber,
  tokens: isNumber,
  messages: isNumber,
  costUsd: isNumberOrNull,
  costCny: isNumberOrNull,
};

export const isUsageStats = (value: unknown): value is UsageStats =>
  has(value, {
    range: (range) => range === 'day' || range === 'week' || range === 'month',
    generatedAt: isNumber,
    scannedFiles: isNumber,
    since: isText,
    totals: (totals) => has(totals, usageTotals),
    byDay: Array.isArray,
    byModel: isListOf({ model: isText, tokens: isNumber, costCny: isNumberOrNull, costUsd: isNumberOrNull }),
  });

export interface Page<Item> {
  readonly nextCursor?: string | null;
  readonly items: readonly Item[];
}

export interface Friend {
  readonly userId: string;
  readonly nickname: string;
  readonly avatar: string;
  readonly orvoId: string;
  readonly remark: string;
  readonly epoch: number;
  readonly createdAt: number;
}

const friend = {
  userId: isText,
  nickname: isText,
  avatar: isText,
  orvoId: isText,
  remark: isText,
  epoch: isNumber,
  createdAt: isNumber,
};

export const isFriendPage = (value: unknown): value is Page<Friend> => has(value, { nextCursor: isCursor, items: isListOf(friend) });

export interface FriendRequest {
  readonly id: string;
  readonly requesterId: string;
  readonly recipientId: string;
  readonly requesterName?: unknown;
  readonly recipientName?: unknown;
  readonly requesterOrvoId?: unknown;
  readonly recipientOrvoId?: unknown;
  readonly status: 'pending' | 'accepted' | 'declined' | 'withdrawn' | 'expired';
  readonly createdAt: number;
  readonly expiresAt: number;
}

const requestStates: readonly unknown[] = ['pending', 'accepted', 'declined', 'withdrawn', 'expired'] satisfies FriendRequest['status'][];
const friendRequest = {
  id: isText,
  requesterId: isText,
  recipientId: isText,
  status: (status: unknown) => requestStates.includes(status),
  createdAt: isNumber,
  expiresAt: isNumber,
};

export const isFriendRequestPage = (value: unknown): value is Page<FriendRequest> =>
  has(value, { nextCursor: isCursor, items: isListOf(friendRequest) });

export interface FriendNotification {
  readonly id: string;
  readonly sequence: string;
  readonly peerId: string;
  readonly peerName: string;
  readonly peerOrvoId: string;
  readonly kind: string;
  readonly entityId: string;
  readonly createdAt: number;
  readonly read: boolean;
}

export interface NotificationPage extends Page<FriendNotification> {
  readonly unreadCount: number;
  /** Up to where the list was read; marks everything until there as seen. */
  readonly throughCursor: string;
}

const notification = {
  id: isText,
  sequence: isText,
  peerId: isText,
  peerName: isText,
  peerOrvoId: isText,
  kind: isText,
  entityId: isText,
  createdAt: isNumber,
  read: isFlag,
};

export const isNotificationPage = (value: unknown): value is NotificationPage =>
  has(value, { nextCursor: isCursor, unreadCount: isNumber, throughCursor: isText, items: isListOf(notification) });

export interface NotificationCount {
  readonly throughCursor: string;
  readonly unreadCount: number;
}

export const isNotificationCount = (value: unknown): value is NotificationCount =>
  has(value, { throughCursor: isText, unreadCount: isWhole });

export interface CardConversation {
  readonly peer_id: string;
  readonly nickname: string;
  readonly avatar: string;
  readonly orvo_id: string;
  readonly remark?: string;
  readonly updated_at: number;
  readonly unread_count: number;
  readonly last_card: { readonly type: string; readonly text?: string } | null;
}

const isCardConversationList = isListOf({
  peer_id: isText,
  nickname: isText,
  avatar: isText,
  orvo_id: isText,
  remark: isOptionalText,
  updated_at: isNumber,
  unread_count: isNumber,
  last_card: (card) => card === null || has(card, { type: isText, text: isOptionalText }),
});

export const isCardConversations = (value: unknown): value is readonly CardConversation[] => isCardConversationList(value);
