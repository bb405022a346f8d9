import { expect, it } from 'vitest';
import { outboxDeliveryState, pendingDeliveryState } from './delivery-state';
import type { PendingFirstMessage } from './pending-first-message';

const ack = { messageId: 'm' };
const first: PendingFirstMessage = {
  status: 'creating',
  text: 'hi',
  attachments: [],
  model: null,
  thinkingLevel: null,
  clientRequestId: 'r',
  scope: { accountId: 'a', environment: 'test', accountBaseUrl: '', serverBaseUrl: '', deviceId: 'pc', directory: '/w' },
  originalOutboxDurable: false,
  since: 0,
  promptIssued: false,
};

it('tells how a prompt is, the gravest news first', () => {
  expect(outboxDeliveryState({ ack: { ...ack, status: 'acceptance_unknown' }, confirmed: true })).toBe('unknown');
  expect(outboxDeliveryState({ ack, error: 'late' })).toBe('delivered');
  expect(outboxDeliveryState({ error: 'refused', queued: true })).toBe('failed');
  expect(outboxDeliveryState({ creationPending: true })).toBe('sending');
  expect(outboxDeliveryState({})).toBe('queued');
});

it('calls a first message queued from its save until a request goes out', () => {
  const states = [
    first,
    { ...first, originalOutboxDurable: true },
    { ...first, originalOutboxDurable: true, promptIssued: true },
    { ...first, status: 'error' as const, error: 'x' },
    { ...first, status: 'unconfirmed' as const },
    { ...first, status: 'ready' as const, deliveryConfirmed: true },
  ].map(pendingDeliveryState);
  expect(states).toEqual(['sending', 'queued', 'sending', 'failed', 'unknown', 'delivered']);
});
