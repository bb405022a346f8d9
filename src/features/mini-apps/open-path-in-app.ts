// Has the computer open one of its files with the mini app that is made for such files. The path never passes through the cloud.
import { wait } from '../../../lib/clock';
import { codedError, isAbort, tellUser } from '../../../lib/coded-error';
import { fieldsOf, isText, parseJson } from '../../../lib/json';
import { DEFAULT_REQUEST_TIMEOUT_MS, RequestBudget } from '../../../lib/request-budget';
import { requireVerdict } from '../../../lib/write-or-find';
import {
  DirectOnlyUnavailableError,
  isConnectionAuthorizationError,
  OrvoRequestError,
} from '../control-plane/clients/model/request-errors';
import type { Core } from '../control-plane/runtime/core';
import type { Ask } from '../control-plane/runtime/services';

/** What the computer says to all of its phones may come a moment after its answer. */
const LOOKS = 10;
const LOOK_AFTER_MS = 100;

const offline = (cause?: unknown) => tellUser('电脑不在线，请连接后重试', { cause });

/** Why the computer has not opened it, by what it says. */
function refusalOf(said: unknown, otherwise: string): Error {
  const reason = isText(said) && said !== '' ? said : otherwise;
  return tellUser(reason.startsWith('no_app_for_intent') ? '没有能打开该类型文件的应用' : reason);
}

export function createOpenPathInApp({ clock, deps }: Core, ask: Ask<'computer' | 'direct'>) {
  const views = deps.appViews.getState;
  let presses = 0;
  /** The app comes to the front, also when only the answer was lost. Without that nobody can say whether it has opened the file. */
  const opened = async (before: number): Promise<{ readonly ok: true }> => {
    for (let left = LOOKS; views().activation === before; left--) {
      if (left === 0) throw codedError('app_not_opened');
      await wait(clock, LOOK_AFTER_MS);
    }
    return { ok: true };
  };
  return {
    /** Fails with the reason, in words. */
    async openPathInApp(path: string): Promise<void> {
      const press = new AbortController();
      const budget = new RequestBudget(clock, DEFAULT_REQUEST_TIMEOUT_MS, [press.signal]);
      try {
        if (!(await ask.direct.prepareDirectTransport(budget, `cross-app-open:${++presses}`, press.signal))) throw offline();
        const { activation } = views();
        const reply = await ask.computer.write(
          async (calls) => requireVerdict(await calls.callDaemonProxy('open', { path })),
          () => opened(activation),
          budget,
        );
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
