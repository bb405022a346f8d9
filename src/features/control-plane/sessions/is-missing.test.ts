import { expect, it } from 'vitest';
import { startJob } from '../../../../lib/job';
import type { Core } from '../runtime/core';
import type { Ask } from '../runtime/services';
import { createIsMissing } from './is-missing';

const refusal = (status: number, code: string) => () =>
  Promise.reject(Object.assign(new Error(code), { status, body: JSON.stringify({ error: code }) }));
const listed =
  (...ids: readonly string[]) =>
  () =>
    Promise.resolve({ sessions: ids.map((id) => ({ id })) });

it.each<[string, () => Promise<unknown>, () => Promise<unknown>, boolean | 'not known']>([
  ['the computer has it', () => Promise.resolve({ id: 'ses' }), listed(), false],
  ['the computer names it as most do', refusal(404, 'session.not_found'), refusal(500, 'busy'), true],
  ['the computer has a name of its own for it, and no such session', refusal(410, 'gone'), listed('other'), true],
  ['an older program does not know the question, but the session', refusal(404, 'not_found'), listed('other', 'ses'), false],
  ['somebody on the way refuses everything', refusal(404, 'device_unknown'), refusal(404, 'device_unknown'), 'not known'],
  ['the computer has read no session yet', refusal(404, 'gone'), listed(), 'not known'],
])('a session is missing, or not, or nobody can say, when %s', async (_, getAgentSessionDetail, listSessions, answer) => {
  const core = { reading: () => startJob(() => true, 'over') } as unknown as Core;
  const calls = { getAgentSessionDetail, listSessions };
  const ask = { computer: { read: (work: (of: typeof calls) => unknown) => work(calls) } } as unknown as Ask<'computer'>;
  expect(await createIsMissing(core, ask)('ses').catch(() => 'not known')).toBe(answer);
});
