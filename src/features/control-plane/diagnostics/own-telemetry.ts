// Asks the link service to forget what this account has reported. What waits on the phone and the choice to report stay.
import { fieldsOf, parseJson } from '../../../../lib/json';
import { refusePage } from '../clients/model/refuse-page';
import type { AskLinkService, LinkCredentials } from './link-service';

export type TelemetryDeletion =
  | { readonly ok: true; readonly deleted: number; readonly idempotent: boolean }
  | {
      readonly ok: false;
      readonly code: string;
      readonly message: string;
      /** Else it may have been done without an answer. */
      readonly isRefused: boolean;
    };

const refusals: Readonly<Record<number, readonly [code: string, message: string]>> = {
  401: ['AUTH_EXPIRED', '登录态已失效，请重新登录后重试'],
  403: ['FORBIDDEN', '当前账号无权删除连接遥测'],
  503: ['UNAVAILABLE', '连接服务暂不可用，请稍后重试'],
};

const failed = (code: string, message: string, isRefused = true): TelemetryDeletion => ({ ok: false, code, message, isRefused });

/** Never fails: the result says what went wrong, in words for the user. */
export async function deleteOwnTelemetry(ask: AskLinkService, credentials: LinkCredentials | null): Promise<TelemetryDeletion> {
  if (credentials === null) return failed('NO_AUTH', '需要当前账号的登录态');
  try {
    const request = { method: 'DELETE', path: '/link/v1/me/telemetry', headers: { Accept: 'application/json' } };
    const { status, text } = await ask(credentials, request);
    if (status !== 200) {
      const [code, message] = refusals[status] ?? ['HTTP_ERROR', `删除失败（HTTP ${status}）`];
      return failed(code, message, status < 500);
    }
    refusePage(text);
    const { deleted, idempotent } = fieldsOf(parseJson(text));
    return { ok: true, deleted: Number.isFinite(deleted) ? (deleted as number) : 0, idempotent: idempotent === true };
  } catch {
    return failed('NETWORK', '网络失败，请稍后重试', false);
  }
}
