import { describe, expect, it } from 'vitest';
import { validateBody } from './body';
import { canonicalJson, parseCanonicalJson } from './canonical-json';
import { FRIENDS_SUITE, headerOf, validateSealedMessage } from './header';
import { base64url, FriendProtocolError, sameDevice } from './rules';
import { validateTaskContract } from './task-contract';

const now = 1_000_000_000;
const device = { realm: 'home', accountId: '7', deviceId: 'pc-1', keyId: 'a'.repeat(64) };
const friend = { ...device, accountId: '8', deviceId: 'pc-2' };
const header = {
  version: 1,
  suite: FRIENDS_SUITE,
  messageId: 'm',
  requestId: 'r',
  kind: 'message.user',
  sender: device,
  target: friend,
  relationshipEpoch: 1,
  grantId: 'g',
  grantRevision: 1,
  createdAt: now + 30_000,
  expiresAt: now + 30_000 + 86_400_000,
};
const sealed = { ...header, enc: 'A'.repeat(87), ciphertext: 'A'.repeat(22), signature: 'A'.repeat(86) };
const attachment = { id: 'a', name: 'é'.repeat(127), size: 0, sha256: 'b'.repeat(64), mime: 'image/svg+xml', required: true };
const body = {
  text: 'hello',
  workspaceId: null,
  origin: { deviceId: 'pc-1', workspaceId: null, sessionId: 's' },
  replyRouteId: 'route',
  parentRequestId: null,
  attachments: [attachment],
  receipt: null,
};
const contract = {
  version: 1,
  contractId: 'c',
  requestId: 'r',
  owner: device,
  caller: friend,
  root: friend,
  generation: 1,
  grantEpoch: 1,
  grantRevision: 1,
  workspaceViewId: 'w',
  writableOutputArea: 'o',
  operations: ['task.execute'],
  readableSnapshot: ['x', 'y'],
  exportRecipients: [device, friend],
  exportKinds: ['text'],
  maxToolCalls: 1000,
  maxOutputBytes: 0,
  maxCostMicros: 0,
  deadline: now + 86_400_000,
  delegationDepth: 0,
};

/** "fine", or the code of the first broken rule. */
const judge = (check: () => unknown) => {
  try {
    check();
    return 'fine';
  } catch (error) {
    return error instanceof FriendProtocolError ? error.code : error;
  }
};
const nested = (levels: number): unknown => (levels === 0 ? 1 : [nested(levels - 1)]);

it('writes a value in one way only', () => {
  expect(canonicalJson({ b: 1, 10: '\u2028é', 9: null, a: [true, null, 'x'] })).toBe('{"10":"\u2028é","9":null,"a":[true,null,"x"],"b":1}');
  expect(parseCanonicalJson('{"a":1,"b":-2}')).toEqual({ a: 1, b: -2 });
});

it.each<[string, () => unknown]>([
  ['invalid_number', () => canonicalJson(-0)],
  ['invalid_number', () => canonicalJson(1.5)],
  ['invalid_json', () => canonicalJson([undefined])],
  ['invalid_json', () => canonicalJson(new Map())],
  ['invalid_json', () => canonicalJson(JSON.parse('{"__proto__":1}'))],
  ['invalid_json', () => canonicalJson(Object.fromEntries(Array.from({ length: 65 }, (_, key) => [key, 1])))],
  ['invalid_unicode', () => canonicalJson('\ud800')],
  ['fine', () => canonicalJson(nested(12))],
  ['payload_too_complex', () => canonicalJson(nested(13))],
  ['payload_too_complex', () => canonicalJson(Array(129).fill(1))],
  ['payload_too_large', () => canonicalJson('é'.repeat(5), 9)],
  ['noncanonical_json', () => parseCanonicalJson('{"b":1,"a":2}')],
  ['noncanonical_json', () => parseCanonicalJson('{"a": 1}')],
  ['invalid_json', () => parseCanonicalJson('{')],
  [
    'fine',
    () => {
      base64url('AA', 1);
    },
  ],
  [
    'invalid_encoding',
    () => {
      base64url('AB', 1);
    },
  ],
  [
    'invalid_encoding',
    () => {
      base64url('AAAAA', 3);
    },
  ],
  [
    'invalid_encoding',
    () => {
      base64url('AA==', 1);
    },
  ],
])('%s: %s', (code, check) => {
  expect(judge(check)).toBe(code);
});

describe('the first broken rule counts', () => {
  it.each<[string, object, number?]>([
    ['fine', {}],
    ['unknown_or_missing_field', { more: 1 }],
    ['unsupported_version', { version: 2, messageId: '' }],
    ['invalid_message_kind', { kind: 'toString' }],
    ['realm_mismatch', { target: { ...friend, realm: 'away' } }],
    ['invalid_lifetime', { expiresAt: header.expiresAt + 1 }],
    ['message_from_future', {}, now - 1],
    ['message_expired', {}, header.expiresAt],
    ['invalid_encoding', { enc: 'A'.repeat(86) }],
  ])('%s, in a sealed letter with %j', (code, change, at = now) => {
    expect(
      judge(() => {
        validateSealedMessage({ ...sealed, ...change }, at);
      }),
    ).toBe(code);
  });

  it.each<[string, object, string?]>([
    ['fine', {}],
    ['invalid_text', { text: ' ', attachments: null }],
    ['origin_mismatch', { origin: { ...body.origin, deviceId: 'pc-2' } }],
    ['invalid_attachments', { attachments: Array(17).fill(attachment) }],
    ['duplicate_attachment', { attachments: [attachment, attachment] }],
    ['invalid_attachment_name', { attachments: [{ ...attachment, name: '../x' }] }],
    ['invalid_attachment_name', { attachments: [{ ...attachment, name: 'é'.repeat(128) }] }],
    ['invalid_mime', { attachments: [{ ...attachment, mime: 'image' }] }],
    ['unexpected_receipt', { receipt: { phase: 'progress', sequence: 1 } }],
    ['invalid_envelope', {}, 'task.result'],
    ['fine', { receipt: { phase: 'progress', sequence: 128 } }, 'task.result'],
    ['payload_too_large', { text: 'x'.repeat(16_384) }],
  ])('%s, in a body with %j', (code, change, kind = 'message.user') => {
    expect(
      judge(() => {
        validateBody({ ...body, ...change }, { ...headerOf(sealed), kind });
      }),
    ).toBe(code);
  });

  it.each<[string, object]>([
    ['fine', {}],
    ['invalid_operations', { operations: ['task.execute', 'task.execute'] }],
    ['invalid_snapshot', { readableSnapshot: ['x', 'x'] }],
    ['invalid_identifier', { readableSnapshot: ['../x'] }],
    ['invalid_recipients', { exportRecipients: [device, { ...device }] }],
    ['invalid_export_kinds', { exportKinds: 'text' }],
    ['invalid_number', { deadline: now }],
    ['delegation_not_granted', { delegationDepth: 1 }],
    ['fine', { delegationDepth: 1, operations: ['task.delegate'] }],
  ])('%s, in a contract with %j', (code, change) => {
    expect(
      judge(() => {
        validateTaskContract({ ...contract, ...change }, now);
      }),
    ).toBe(code);
  });

  it('knows a device by all that names it', () => {
    expect([sameDevice(device, { ...device }), sameDevice(device, { ...device, keyId: 'c'.repeat(64) })]).toEqual([true, false]);
  });
});
