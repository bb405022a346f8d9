// Keeps one line to the link service, where the build names one: offers for a channel to the computer can go over it, and what opens
// it opens the relay's allowance, too. In a browser, which cannot sign in on such a line, only the allowance is kept open.
//
//   grant ─▶ line ─▶ ready, renewed half a minute before the grant ends
//     └──────── after a fault again, within half a second to half a minute ◀┘      revoked: quiet until the next login
import { wait } from '../../../../lib/clock';
import { abortError, isAbort, messageOf } from '../../../../lib/coded-error';
import { fieldsOf, isNumber, isText } from '../../../../lib/json';
import type { LinkEnd } from '../../../../shared/link-control/link-control-session';
import { identityOf } from '../core/snapshot-owner';
import type { RuntimeData } from '../core/state';
import type { Core } from '../runtime/core';
import type { Ask } from '../runtime/services';
import { createLinkLine } from './link-line';
import { linkReconnectDelay, type LinkGrant } from './model/link-address';

const RENEW_MS = 30_000;
const LEAST_HELD_MS = 1000;
/** Another try may end better. */
const passing: readonly (LinkEnd | 'renew')[] = [
  'connect-failed',
  'ready-timeout',
  'lease-expired',
  'server-error',
  'grant-expired',
  'renew',
];

function isTransientLinkGrantError(error: unknown): boolean {
  const { status, code, name } = fieldsOf(error);
  if (isNumber(status)) return status === 0 || status === 408 || status === 429 || status >= 500;
  return (
    error instanceof TypeError ||
    name === 'TimeoutError' ||
    messageOf(error) === 'request_timeout' ||
    code === 'account_transport_unavailable'
  );
}

export function keepLinkControl(core: Core, ask: Ask<'phone' | 'accountCalls', 'allowance' | 'choice'>): void {
  const { authentication, calls, clock, deps, read } = core;
  const { appConfig, random } = deps.platform;
  const { linkUrl } = appConfig;
  if (appConfig.linkControl !== '1' || linkUrl.trim() === '') return;
  const line = createLinkLine(core);
  let life: AbortController | null = null;
  let revokedLogin = -1;
  /** Outlasts a run: whoever begins anew too often waits, too. */
  let failures = 0;

  const ownerOf = (state: RuntimeData) => {
    const { accountId, environment, accountBaseUrl, serverBaseUrl, deviceId } = identityOf(state);
    return JSON.stringify([authentication.read(), accountId, environment, accountBaseUrl, serverBaseUrl, deviceId]);
  };

  const obtain = async (deviceId: string, signal: AbortSignal): Promise<LinkGrant | null> => {
    const { accountRefreshToken } = read();
    if (!accountRefreshToken) return null;
    const reply = await ask.accountCalls.ask((account) => account.linkBindingGrant(accountRefreshToken, deviceId, 'phone', { signal }));
    const { access_token: token, expires_at: expiresAt } = fieldsOf(reply);
    if (!isText(token) || token.trim() === '' || !isNumber(expiresAt) || expiresAt <= clock.wall()) return null;
    return { token, expiresAt, isCurrent: () => !signal.aborted };
  };

  /** Until something ends it that another try would not mend. */
  const run = async (signal: AbortSignal): Promise<void> => {
    const login = authentication.read();
    const pause = () => wait(clock, linkReconnectDelay(failures++, random()), signal);
    const onReady = () => {
      failures = 0;
    };
    if (failures > 0) await pause();
    const deviceId = await ask.phone.ensureDeviceSessionId();
    let renewed = 0;
    for (;;) {
      signal.throwIfAborted();
      try {
        const grant = await obtain(deviceId, signal);
        signal.throwIfAborted();
        if (grant === null) return;
        const { expiresAt } = grant;
        ask.later.allowance.bind(linkUrl, grant);
        // What was renewed early and ends no later is used up first.
        const early = expiresAt === renewed ? 0 : RENEW_MS;
        const renewAt = Math.min(expiresAt, Math.max(clock.wall() + LEAST_HELD_MS, expiresAt - early));
        const end = await line.hold({ grant, deviceId, renewAt, onReady }, signal);
        renewed = end === 'renew' ? expiresAt : 0;
        if (end === 'revoked') {
          revokedLogin = login;
          ask.later.allowance.clear();
          ask.later.choice.retireRevokedTransport();
          return;
        }
        if (!passing.includes(end)) return;
        if (end !== 'renew') await pause();
      } catch (error) {
        if (isAbort(error) || !isTransientLinkGrantError(error)) {
          failures++;
          throw error;
        }
        await pause();
      }
    }
  };

  const begin = () => {
    life?.abort(abortError('link_restarted'));
    life = null;
    if (!read().accountAccessToken || authentication.read() <= revokedLogin) return;
    const own = new AbortController();
    life = own;
    run(own.signal)
      .catch(() => undefined)
      .finally(() => {
        if (life === own) life = null;
      });
  };

  core.onStart('link-control', () => {
    let owner = ownerOf(read());
    const stop = core.subscribe((state, before) => {
      const next = ownerOf(state);
      if (next !== owner) {
        owner = next;
        failures = 0;
        ask.later.allowance.clear();
        begin();
      } else if (life === null && state.accountAccessToken !== before.accountAccessToken) begin();
    });
    calls.signalRoutes.register(line.rtcSignalRoute);
    begin();
    return () => {
      stop();
      calls.signalRoutes.register(null);
      life?.abort(abortError('runtime_ended'));
    };
  });
}
