import { expect, it } from 'vitest';
import { openCore } from '../../../tests/core';
import { DirectOnlyUnavailableError, OrvoRequestError } from '../control-plane/clients/model/request-errors';
import { createOpenPathInApp } from './open-path-in-app';

const offline = '电脑不在线，请连接后重试';
const noApp = '没有能打开该类型文件的应用';

it.each<[said: unknown, outcome: string, road?: boolean]>([
  [{ ok: true, targetAppId: 'lantern-stock' }, 'opened'],
  [{ ok: false, error: 'no_app_for_intent: /a.xyz' }, noApp],
  [{ ok: false, error: '文件不存在' }, '文件不存在'],
  [{ ok: false }, '打开失败'],
  [new OrvoRequestError(409, '{"error":"no_app_for_intent"}'), noApp],
  [new OrvoRequestError(401, '{"error":"ticket_invalid"}'), offline],
  [new OrvoRequestError(500, '<html>'), 'HTTP 500'],
  [new DirectOnlyUnavailableError('直连尚未就绪，请重试连接'), offline],
  ['nobody is asked', offline, false],
])('%j', async (said, outcome, road = true) => {
  const write = () => (said instanceof Error ? Promise.reject(said) : Promise.resolve(said));
  const signals: AbortSignal[] = [];
  const prepareDirectTransport = (_: unknown, __: string, signal: AbortSignal) => {
    signals.push(signal);
    return Promise.resolve(road);
  };
  const { openPathInApp } = createOpenPathInApp(openCore().core, { computer: { write }, direct: { prepareDirectTransport } } as never);
  const opened = openPathInApp('/a.csv').then(
    () => 'opened',
    (error: Error) => error.message,
  );
  expect(await opened).toBe(outcome);
  // Nobody looks for a road any more.
  expect(signals.map(({ aborted }) => aborted)).toEqual([true]);
});
