// What the account service answers, as the app keeps it: records, and refusals in words for the user.
import { tellUser } from '../../../../../lib/coded-error';
import { fieldsOf, idOf, isNumber, parseJson, present, textOr, trimmedOf } from '../../../../../lib/json';
import { retryAfterMs } from '../../../../../lib/retry-after';
import { nothingDone } from '../../../../../lib/write-or-find';
import type { AccountUser } from '../../account/model/account-user';
import {
  accountAuthErrorMessage,
  ENTERPRISE_ACCOUNT_RESTRICTED,
  enterpriseRestrictedMessage,
  refusedCodeMessage,
} from './account-messages';
import { isForUser, OrvoRequestError } from './request-errors';

export interface AccountTokens {
  readonly accessToken: string;
  readonly refreshToken: string;
  readonly userID: string;
  /** For how many seconds the access token is good; 0 when the service does not say. */
  readonly expiresIn: number;
}

/** How the signed-in user appears on cards. */
interface CardIdentity {
  readonly orvoId: string;
  readonly nickname: string;
  readonly avatar: string;
}

interface FailedReply {
  readonly status: number;
  readonly text: string;
  /** Of the header "Retry-After". */
  readonly retryAfter: string | undefined;
}

const LONGEST_SUMMARY = 180;

const unreadable = () => tellUser('账号服务返回了无法识别的内容，请稍后重试。');

/** Nothing for an empty reply. */
export function readAccountReply(text: string): unknown {
  if (text.trim() === '') return undefined;
  const reply = parseJson(text);
  if (reply === undefined) throw unreadable();
  return reply;
}

export function accountTokensOf(reply: unknown): AccountTokens {
  const { access_token, refresh_token, user_id, expires_in } = fieldsOf(reply);
  const tokens = {
    accessToken: textOr(access_token, ''),
    refreshToken: textOr(refresh_token, ''),
    userID: idOf(user_id),
    expiresIn: isNumber(expires_in) ? expires_in : 0,
  };
  if (tokens.accessToken === '' || tokens.refreshToken === '') throw unreadable();
  return tokens;
}

export function accountUserOf(reply: unknown): AccountUser {
  const profile = fieldsOf(reply);
  const company = fieldsOf(profile['enterprise']);
  const id = idOf(profile['id']);
  if (id === '') throw unreadable();
  const companyId = idOf(company['id']);
  return {
    id,
    name: trimmedOf(profile['nickname']) || `Orvo ${id}`,
    email: trimmedOf(profile['phone']) || 'Orvo account',
    ...present({
      avatar: trimmedOf(profile['avatar']) || undefined,
      enterprise: companyId === '' ? undefined : { id: companyId, name: trimmedOf(company['name']) },
    }),
  };
}

export function cardIdentityOf(reply: unknown): CardIdentity {
  const { orvo_id, nickname, avatar } = fieldsOf(reply);
  return { orvoId: trimmedOf(orvo_id), nickname: trimmedOf(nickname), avatar: textOr(avatar, '') };
}

/** `now` is wall time in milliseconds. */
export function accountRefusal({ status, text, retryAfter }: FailedReply, path: string, origin: string, now: number): OrvoRequestError {
  const { error, message } = fieldsOf(parseJson(text));
  const code = trimmedOf(error) || undefined;
  const body = () => {
    const told = textOr(message, '');
    if (code === ENTERPRISE_ACCOUNT_RESTRICTED) return enterpriseRestrictedMessage(told);
    if (path.startsWith('/api/v1/auth/')) return accountAuthErrorMessage(status, code);
    return isForUser(told) ? told : `${summarizeResponseBody(text)}（${origin}）`;
  };
  const details = present({ code, retryAfter: status === 429 ? parseRetryAfter(retryAfter, now) : undefined });
  const refusal = new OrvoRequestError(status, body(), details);
  // What has a name of the service's own is its answer, also when somebody behind it has failed.
  return refusedCodeMessage(refusal) === undefined ? refusal : nothingDone(refusal);
}

function summarizeResponseBody(text: string): string {
  const line = text.replace(/\s+/g, ' ').trim();
  if (line === '') return '服务没有返回错误详情';
  if (/^<(!doctype )?html/i.test(line)) return '账号服务返回了网页内容，请检查账号服务地址是否指向 API 服务';
  return line.length > LONGEST_SUMMARY ? `${line.slice(0, LONGEST_SUMMARY)}...` : line;
}

/** In whole seconds; nothing for a time that does not lie ahead. */
function parseRetryAfter(retryAfter: string | undefined, now: number): number | undefined {
  const ms = retryAfterMs(retryAfter, now) ?? 0;
  return ms > 0 ? Math.ceil(ms / 1000) : undefined;
}
