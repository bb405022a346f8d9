// The largest replies that the mobile sync contract allows, beside parsing their JSON and beside a schema library.
import * as z from 'zod';
import { decodeMobileBootstrap } from '../shared/agent-contract/mobile-sync/bootstrap';
import { decodeMobileMessages } from '../shared/agent-contract/mobile-sync/messages';
import { bootstrap, messages } from '../tests/contracts/mobile-sync-replies';
import { race, type Benchmark } from './benchmark';

const owner = z.object({ boot: z.string().max(512), scope: z.string().max(512) });
const cut = owner.extend({ id: z.string(), seq: z.int(), expiresAt: z.int(), coverage: z.array(z.string()).max(16) });
const range = z.object({ from: z.int(), to: z.int(), total: z.int() });
const window = range.extend({ limit: z.int().min(1).max(200), anchor: z.string().nullable() });
const capabilities = z.object({ vision: z.boolean(), reasoningLevels: z.array(z.string()), contextLimit: z.number() });
const selection = z.object({ providerId: z.string(), modelId: z.string() });
const bootstrapSchema = z.object({
  version: z.literal(1),
  owner,
  contentHead: z.record(z.string(), z.string()),
  defaults: z.object({ status: z.literal('ready'), selection, label: z.string(), capabilities, thinkingLevel: z.string().nullable() }),
  providers: z
    .array(
      z.object({
        kind: z.enum(['dedide', 'builtin', 'custom', 'local']),
        id: z.string().min(1),
        name: z.string(),
        connected: z.boolean(),
        modelCount: z.int(),
      }),
    )
    .max(1024),
  sync: z.object({
    readCut: cut,
    observedHead: z.object({ boot: z.string(), seq: z.int() }),
    tracked: z
      .array(z.object({ sessionId: z.string(), exists: z.boolean(), sessionHead: z.int(), changedAfterCursor: z.boolean() }))
      .max(128),
  }),
  capabilities: z.record(z.string(), z.boolean()),
});
const message = z.looseObject({
  id: z.string().min(1).max(256),
  role: z.string().min(1).max(64),
  createdAt: z.number(),
  parts: z.array(z.looseObject({ id: z.string().min(1).max(512), kind: z.string().min(1).max(64), text: z.string().optional() })),
  previousMessageId: z.string().max(256).optional(),
});
const item = z.object({ ordinal: z.int(), contentVersion: z.int(), streaming: z.boolean(), message });
const messagesSchema = z.object({
  version: z.literal(1),
  owner,
  cut,
  window,
  page: z.looseObject({
    messages: z.array(message).max(200),
    busy: z.boolean(),
    view: z.looseObject({ boot: z.string(), epoch: z.string(), revision: z.int(), range, items: z.array(item).max(200) }),
  }),
});

export const benchmark: Benchmark = {
  about: 'Checking the largest bootstrap and the largest page of messages',
  async run({ size, report }) {
    const cases = [
      ['bootstrap', bootstrap({ providers: 1024, tracked: 128 }), decodeMobileBootstrap, bootstrapSchema],
      ['200 messages', messages(200, size(1200, 40)), decodeMobileMessages, messagesSchema],
    ] as const;
    for (const [name, reply, decode, schema] of cases) {
      const json = JSON.stringify(reply);
      const parsed: unknown = JSON.parse(json);
      report({ figure: `${name}, characters`, ours: json.length });
      const ours = () => decode(parsed);
      const rounds = size(1000, 1);
      report({ figure: `${name}, beside JSON.parse`, ...race(rounds, ours, () => JSON.parse(json) as unknown), goal: 0.1 });
      report({ figure: `${name}, beside zod`, ...race(rounds, ours, () => schema.parse(parsed)), goal: 0.4 });
    }
  },
};
