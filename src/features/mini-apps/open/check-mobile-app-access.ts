// Whether the user may open an app. The market knows; for an app that everybody may open its silence changes nothing.
import { isAbort, tellUser } from '../../../../lib/coded-error';
import { withoutEnd } from '../../../../lib/cut-text';
import { fieldsOf, isFlag, parseJson } from '../../../../lib/json';
import type { ExtItem } from '../../control-plane/clients/model/mini-app-records';
import type { Core } from '../../control-plane/runtime/core';

type Visibility = 'public' | 'private';

/** What is known of the app so far. */
interface Known extends Pick<ExtItem, 'id' | 'source' | 'stage'> {
  readonly visibility: Visibility | undefined;
}

const LIMIT_MS = 5000;

const isFromElsewhere = ({ source }: Known) => source !== undefined && source !== 'marketplace';

const hasStage = ({ stage = 'release' }: Known) => ['release', 'beta', 'dev'].includes(stage);

/** Nobody has to be asked about what did not come from the market, unless that lists it as private. */
export const isForAll = (known: Known) => hasStage(known) && isFromElsewhere(known) && known.visibility !== 'private';

/** Answers how the app may be opened; a refusal tells the user why. `onListed` hears what the market says of the app, also then. */
export async function checkMobileAppAccess(
  { calls, deps, read }: Pick<Core, 'calls' | 'deps' | 'read'>,
  known: Known,
  onListed: (visibility: Visibility) => void,
  signal: AbortSignal,
): Promise<Visibility> {
  const { id, stage = 'release', visibility } = known;
  if (!hasStage(known)) throw tellUser('应用安装 stage 无效，请重新安装');
  if (isForAll(known)) return 'public';
  const unlessPrivate = (why: string): Visibility => {
    if (visibility === 'private') throw tellUser(why);
    return 'public';
  };

  const base = withoutEnd(deps.platform.appConfig.marketBaseUrl, '/');
  const unreachable = '无法确认应用权限，请联网后重试';
  if (base === '') return unlessPrivate(unreachable);
  const url = `${base}/api/apps/${encodeURIComponent(id)}/access?stage=${encodeURIComponent(stage)}`;
  const { accountAccessToken } = read();
  const options = { signal, refuseRedirects: true };
  let reply;
  try {
    reply = accountAccessToken
      ? await calls.cloud.cloudTransportFetch(url, accountAccessToken, options, LIMIT_MS)
      : await calls.cloud.boundedFetch(url, options, LIMIT_MS);
  } catch (error) {
    const isLate = isAbort(error) || fieldsOf(error)['code'] === 'request_timeout';
    return unlessPrivate(isLate ? '应用权限确认超时，请检查网络后重试' : unreachable);
  }
  if (reply.status >= 500) return unlessPrivate(unreachable);
  if (reply.status < 200 || reply.status > 299) throw tellUser(unreachable);
  const { ok, data } = fieldsOf(parseJson(reply.text));
  const { allowed, visibility: told, listed, source: place } = fieldsOf(data);
  if (ok !== true || !isFlag(allowed) || (told !== 'public' && told !== 'private')) throw tellUser('应用权限服务尚未就绪，请重试');
  if (listed === true) onListed(told);
  if (isFromElsewhere(known) && listed !== true && place === 'not_listed') return 'public';
  if (!allowed) throw tellUser('当前账号没有此应用的访问权限，请联系作者授权');
  return told;
}
