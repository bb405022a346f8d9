// Has the computer open one of its files with the mini app that is made for such files. The path never passes through the cloud.
import { isAbort, tellUser } from '../../../lib/coded-error';
import { fieldsOf, isText, parseJson } from '../../../lib/json';
import { DEFAULT_REQUEST_TIMEOUT_MS, RequestBudget } from '../../../lib/request-budget';
import {
  DirectOnlyUnavailableError,
  isConnectionAuthorizationError,
  OrvoRequestError,
} from '../control-plane/clients/model/request-errors';
import type { Core } from '../control-plane/runtime/core';
import type { Ask } from '../control-plane/runtime/services';

const offline = (cause?: unknown) => tellUser('电脑不在线，请连接后重试', { cause });

/** Why the computer has not opened it, by what it says. */
function refusalOf(said: unknown, otherwise: string): Error {
  const reason = isText(said) && said !== '' ? said : otherwise;
  return tellUser(reason.startsWith('no_app_for_intent') ? '没有能打开该类型文件的应用' : reason);
}

export function createOpenPathInApp({ clock }: Core, ask: Ask<'computer' | 'direct'>) {
  let presses = 0;
  return {
    /** Fails with the reason, in words. */
    async openPathInApp(path: string): Promise<void> {
      const press = new AbortController();
      const budget = new RequestBudget(clock, DEFAULT_REQUEST_TIMEOUT_MS, [press.signal]);
      try {
        if (!(await ask.direct.prepareDirectTransport(budget, `cross-app-open:${++presses}`, press.signal))) throw offline();
        const reply = fieldsOf(await ask.computer.write((calls) => calls.callDaemonProxy('open', { path }), undefined, budget));
        if (reply['ok'] !== true) throw refusalOf(reply['error'], '打开失败');
      } catch (error) {
        // What has run out is renewed by now, or another road is looked for: the next press can have it.
        if (isConnectionAuthorizationError(error)) throw offline(error);
        if (error instanceof OrvoRequestError) throw refusalOf(fieldsOf(parseJson(error.body))['error'], `HTTP ${error.status}`);
        throw isAbort(error) || error instanceof DirectOnlyUnavailableError ? offline(error) : error;
      } finally {
        press.abort();
        budget.dispose();
      }
    },
  };
}
