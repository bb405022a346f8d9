import { expect, it } from 'vitest';
import { createProjectorState, type SessionProjection } from '../projection/session-projection';
import { deriveTailStatus, deriveUsageLine, thinkingTicker } from './tail-status';
import { formatTurnDuration, validTurnTiming } from './turn-timing';

const idle = createProjectorState();
const running = (startedAt: number, title?: string) => ({
  toolCallId: `t${startedAt}`,
  status: 'running',
  startedAt,
  ...(title === undefined ? {} : { title }),
});
const withTools = (...calls: readonly ReturnType<typeof running>[]) => new Map(calls.map((call) => [call.toolCallId, call]));
const answer = (kind: string) => ({
  id: 'a',
  sessionId: 's',
  role: 'assistant',
  createdAt: 50,
  parts: [{ id: 'p', kind, text: '先看。再改' }],
});
const writing = (kind: string): Partial<SessionProjection> => ({
  busy: true,
  messages: new Map([['a', answer(kind)]]),
  streaming: new Set(['a']),
  timeline: [{ type: 'message', id: 'a', ts: 50 }],
});
const question = { kind: 'question' } as const;
const permission = { kind: 'permission' } as const;
const bubble = { localId: 'l', text: 'hi', ts: 1 };

it.each<[string | undefined, Partial<SessionProjection>]>([
  [undefined, {}],
  [undefined, { tools: withTools(running(10)), tailTurnOrigin: 20 }],
  ['第 2 次重试', { busy: true, compacting: true, retry: { attempt: 2, delayMs: 0 } }],
  ['正在压缩上下文', { compacting: true, pendingInteractions: new Map([['p', permission]]) }],
  [
    '等待权限',
    {
      pendingInteractions: new Map<string, typeof question | typeof permission>([
        ['q', question],
        ['p', permission],
      ]),
    },
  ],
  ['等待回答', { busy: true, activityIntent: '整理', pendingInteractions: new Map([['q', question]]) }],
  ['整理', { busy: true, activityIntent: '整理', tools: withTools(running(10)) }],
  ['新的', { tools: withTools(running(30, '新的'), running(20, '旧的')) }],
  ['正在执行工具', { tools: withTools(running(30)) }],
  ['正在发送', { optimistic: [bubble] }],
  [undefined, { optimistic: [{ ...bubble, unconfirmed: true }] }],
  ['正在思考', writing('thinking')],
  ['正在生成', writing('text')],
  ['正在处理', { ...writing('text'), tailTurnOrigin: 60 }],
])('says "%s"', (label, fields) => {
  expect(deriveTailStatus({ ...idle, ...fields }, 0)?.label).toBe(label);
});

it('tells how long the turn runs, what it used and what waits', () => {
  const status = deriveTailStatus(
    { ...idle, ...writing('thinking'), turnStartedAt: 100, lastUsage: { inputTokens: 999, outputTokens: 123_456 }, optimistic: [bubble] },
    1100,
  );
  expect(status).toMatchObject({ ticker: '再改', tokens: '↑999 ↓123k', elapsedMs: 1000, sinceMs: 100, queued: ['hi'] });
  expect(
    deriveTailStatus({ ...idle, busy: true, turnStartedAt: 900, lastUsage: { inputTokens: 12_345, outputTokens: 1500 } }, 100),
  ).toMatchObject({ tokens: '↑12.3k ↓1.5k', elapsedMs: 0 });
  const stats = { inputTokens: 1, contextUsed: 50_000, contextLimit: 200_000 };
  expect([deriveUsageLine({ ...idle, stats })?.ctxPercent, deriveUsageLine({ ...idle, stats: { inputTokens: 1 } })?.ctxPercent]).toEqual([
    25,
    null,
  ]);
});

it('shortens thoughts and times', () => {
  expect(['先看。再改', '先看。再改。', '。', ' \n ', `好，${'长'.repeat(60)}`].map(thinkingTicker)).toEqual([
    '再改',
    '再改。',
    undefined,
    undefined,
    `…${'长'.repeat(47)}`,
  ]);
  expect([3_725_000, 65_000, 3_600_000, -5].map((ms) => formatTurnDuration(ms))).toEqual(['1小时2分5秒', '1分5秒', '1小时0分0秒', '0秒']);
  expect(formatTurnDuration(3_725_000, 'en')).toBe('1h 2m 5s');
  const timing = { startedAt: 5, endedAt: 9, durationMs: 4 };
  expect([{ ...timing, more: 1 }, { ...timing, durationMs: 5 }, { ...timing, startedAt: 0 }, null].map(validTurnTiming)).toEqual([
    timing,
    undefined,
    undefined,
    undefined,
  ]);
});
