import { expect, it } from 'vitest';
import { openCore } from '../../../tests/core';
import { DirectOnlyUnavailableError, OrvoRequestError } from '../control-plane/clients/model/request-errors';
import { createOpenPathInApp } from './open-path-in-app';

const offline = '电脑不在线，请连接后重试';
const noApp = '没有能打开该类型文件的应用';

it.each<[said: unknown, outcome: string, meanwhile?: 'there is no road' | 'the app comes to the front']>([
  [{ ok: true, targetAppId: 'lantern-stock' }, 'opened'],
  [{ ok: false, error: 'no_app_for_intent: /a.xyz' }, noApp],
  [{ ok: false, error: '文件不存在' }, '文件不存在'],
  [{ ok: false }, '打开失败'],
  [new OrvoRequestError(409, '{"error":"no_app_for_intent"}'), noApp],
  [new OrvoRequestError(401, '{"error":"ticket_invalid"}'), offline],
  [new OrvoRequestError(500, '<html>'), 'HTTP 500'],
  [new DirectOnlyUnavailableError('直连尚未就绪，请重试连接'), offline],
  ['nobody is asked', offline, 'there is no road'],
  ['the answer is lost', 'app_not_opened'],
  ['the answer is lost', 'opened', 'the app comes to the front'],
])('%j: %s %s', async (said, outcome, meanwhile) => {
  const write = (_: unknown, find: () => Promise<unknown>) => {
    if (said === 'the answer is lost') return find();
    return said instanceof Error ? Promise.reject(said) : Promise.resolve(said);
  };
  const signals: AbortSignal[] = [];
  const prepareDirectTransport = (_: unknown, __: string, signal: AbortSignal) => {
    signals.push(signal);
    return Promise.resolve(meanwhile !== 'there is no road');
  };
  const { core, clock } = openCore();
  const { openPathInApp } = createOpenPathInApp(core, { computer: { write }, direct: { prepareDirectTransport } } as never);
  const opened = openPathInApp('/a.csv').then(
    () => 'opened',
    (error: Error) => error.message,
  );
  await clock.advance(900);
  if (meanwhile === 'the app comes to the front') core.deps.appViews.getState().open('lantern-stock');
  await clock.advance(200);
  expect(await opened).toBe(outcome);
  // Nobody looks for a road any more.
  expect(signals.map(({ aborted }) => aborted)).toEqual([true]);
});
