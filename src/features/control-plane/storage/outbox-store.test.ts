import { describe, expect, it } from 'vitest';
import type { PromptAcceptance } from '../../../../shared/agent-contract/prompt-acceptance';
import { owner, scope } from '../../../../tests/sample-draft';
import { createMemoryContentCache } from '../../../platform/content-cache/memory';
import type { OutboxEntry } from '../prompts/model/outbox-entry';
import { OUTBOX_KEY } from './content-cache-store';
import { createOutboxStore } from './outbox-store';

const prompt: OutboxEntry = { sessionId: 's1', clientRequestId: 'r1', text: 'hello', ts: 1, scope, payloadVersion: 1 };
const first: OutboxEntry = { ...prompt, sessionId: '', creationPending: true, creationArgs: { workspace: '/w' } };
const composer: OutboxEntry['composer'] = {
  schema: 1,
  ownerKey: owner,
  key: 'home:/w',
  revision: 3,
  attachments: [{ stagingId: 'inline:1', name: 'a.png', mime: 'image/png', size: 4, kind: 'image' }],
};
const withImage: OutboxEntry = { ...prompt, attachments: [{ mime: 'image/png', url: 'data:image/png;base64,AAAA' }], composer };

function open(stored?: unknown) {
  const texts = new Map<string, string>();
  if (stored !== undefined) texts.set(OUTBOX_KEY, typeof stored === 'string' ? stored : JSON.stringify(stored));
  let writes = 0;
  const place = {
    read: (key: string) => Promise.resolve(texts.get(key) ?? null),
    write: async (key: string, text: string) => {
      await Promise.resolve();
      writes++;
      texts.set(key, text);
    },
  };
  const outbox = createOutboxStore(place, createMemoryContentCache().takeTurn);
  return { outbox, texts, writes: () => writes };
}

describe('saving', () => {
  it('keeps a prompt once, with the session that it goes to', async () => {
    const { outbox, writes } = open();
    await Promise.all([outbox.saveOutboxEntry(withImage), outbox.saveOutboxEntry(withImage)]);
    await outbox.recordOutboxAcknowledgement('r1', { messageId: 'm' });
    const { composer: _, ...again } = withImage;
    await outbox.saveOutboxEntry(again);
    expect(writes()).toBe(2);
    const workTargetKey = '["test","ann","work","pc","pc","s1"]';
    expect(await outbox.loadOutbox()).toEqual([{ ...withImage, workTargetKey, ack: { messageId: 'm' } }]);
    await expect(outbox.saveOutboxEntry({ ...withImage, ts: 2 })).rejects.toThrow('outbox_payload_conflict');
    await expect(outbox.saveOutboxEntry({ ...withImage, composer: { ...composer, revision: 4 } })).rejects.toThrow(
      'outbox_payload_conflict',
    );
    await outbox.removeOutboxEntry('r1');
    await outbox.removeOutboxEntry('r1');
    expect(writes()).toBe(3);
  });

  it('refuses the 51st prompt and gives up none for it', async () => {
    const { outbox } = open(Array.from({ length: 50 }, (_, at) => ({ ...prompt, clientRequestId: `r${at}` })));
    await expect(outbox.saveOutboxEntry({ ...prompt, clientRequestId: 'more' })).rejects.toThrow('outbox_full');
    await outbox.saveOutboxEntry(prompt);
    expect(await outbox.loadOutbox()).toHaveLength(50);
  });
});

it('gives a first message its session once', async () => {
  const { outbox, writes } = open([first]);
  const bind = (sessionId: string, owner = scope) => outbox.bindOutboxCreatedSession('r1', sessionId, owner);
  await expect(bind(' ')).rejects.toThrow('outbox_creation_missing');
  await expect(bind('s2', { ...scope, directory: '/x' })).rejects.toThrow('outbox_scope_mismatch');
  await expect(outbox.recordOutboxAcknowledgement('r1', { messageId: 'm' })).rejects.toThrow('outbox_creation_pending');
  const { creationPending: _, ...bound } = first;
  const expected = { ...bound, sessionId: 's2', workTargetKey: '["test","ann","work","pc","pc","s2"]' };
  expect([await bind('s2'), await bind('s2')]).toEqual([expected, expected]);
  expect(writes()).toBe(1);
  await expect(bind('s3')).rejects.toThrow('outbox_creation_conflict');
  await expect(outbox.bindOutboxCreatedSession('r1', 's2', scope, AbortSignal.abort())).rejects.toMatchObject({ name: 'AbortError' });
});

it.each<[readonly Partial<PromptAcceptance>[], Partial<PromptAcceptance>]>([
  [
    [
      { status: 'accepted', position: 1 },
      { status: 'acceptance_unknown', position: 2 },
    ],
    { status: 'accepted', position: 1 },
  ],
  [[{ status: 'acceptance_unknown' }, { status: 'queued' }], { status: 'queued' }],
  [[{ status: 'completed' }, { status: 'queued', position: 3 }], { status: 'completed', position: 3 }],
  [[{ status: 'accepted' }, { position: 4 }], { status: 'accepted', position: 4 }],
  [[{}, { status: 'acceptance_unknown' }], {}],
  [[{ execution: 'confirmed' }, { execution: 'unconfirmed' }], { execution: 'confirmed' }],
  [[{ status: 'accepted' }, { status: 'acceptance_unknown', execution: 'confirmed' }], { status: 'accepted', execution: 'confirmed' }],
])('of the acknowledgements %j it keeps %j', async (news, expected) => {
  const { outbox } = open([prompt]);
  for (const ack of news) await outbox.recordOutboxAcknowledgement('r1', { messageId: 'm', ...ack });
  expect((await outbox.loadOutbox())[0]?.ack).toEqual({ messageId: 'm', ...expected });
  await expect(outbox.recordOutboxAcknowledgement('r1', { messageId: 'other' })).rejects.toThrow('prompt_ack_message_mismatch');
});

it.each<[string, unknown]>([
  ['no list', '{}'],
  ['a torn text', '[{"sessionId"'],
  ['two prompts of one id', [prompt, prompt]],
  ['51 prompts', Array.from({ length: 51 }, (_, at) => ({ ...prompt, clientRequestId: `r${at}` }))],
  ['a bad id', [{ ...prompt, clientRequestId: '.r' }]],
  ['an unknown queue', [{ ...prompt, queue: 'later' }]],
  ['an unknown environment', [{ ...prompt, scope: { ...scope, environment: 'x' } }]],
  ["another session's key", [{ ...prompt, workTargetKey: '["test","ann","work","pc","pc","s2"]' }]],
  ['a waiting first message with a session', [{ ...first, sessionId: 's1' }]],
  ['a waiting first message for another workspace', [{ ...first, creationArgs: { workspace: '/x' } }]],
  ['a composer of another workspace', [{ ...withImage, scope: { ...scope, directory: '/x' } }]],
  ['a composer without its image', [{ ...withImage, attachments: [] }]],
  ['a composer with a field too many', [{ ...withImage, composer: { ...composer, more: 1 } }]],
])('refuses a stored outbox with %s, and leaves it as it is', async (_, stored) => {
  const { outbox, writes } = open(stored);
  await expect(outbox.loadOutbox()).rejects.toThrow('outbox_integrity');
  await expect(outbox.saveOutboxEntry({ ...prompt, clientRequestId: 'new' })).rejects.toThrow('outbox_integrity');
  expect(writes()).toBe(0);
});

it('begins a new list when the user asks for it, and keeps the one that makes no sense', async () => {
  const torn = '[{"sessionId"';
  const { outbox, texts } = open(torn);
  await outbox.mendOutbox();
  await outbox.saveOutboxEntry(prompt);
  await outbox.mendOutbox();
  expect([(await outbox.loadOutbox()).length, texts.size, [...texts.values()].includes(torn)]).toEqual([1, 2, true]);
});
