// Keeps one line to the link service, where the build names one: offers for a channel to the computer can go over it, and what opens
// it opens the relay's allowance, too. In a browser, which cannot sign in on such a line, only the allowance is kept open.
//
//   grant ─▶ line ─▶ ready, renewed half a minute before the grant ends
//     └──────── after a fault again, within half a second to half a minute ◀┘      revoked: quiet until the next login
import { wait } from '../../../../lib/clock';
import { abortError, codedError, isAbort, messageOf } from '../../../../lib/coded-error';
import { fieldsOf, isNumber, isText, isWhole, parseJson, type JsonRecord } from '../../../../lib/json';
import { RequestBudget } from '../../../../lib/request-budget';
import {
  checkDeadline,
  linkSignalFrame,
  openLinkSession,
  receiveLinkFrame,
  type LinkEnd,
  type LinkControlSession,
  type LinkSignal,
} from '../../../../shared/link-control/link-control-session';
import type { LinkSocket } from '../../../platform/link-socket/port';
import { identityOf } from '../core/snapshot-owner';
import type { RuntimeData } from '../core/state';
import type { SendSignal } from '../peers/exchange-offer';
import { signalReply } from '../peers/model/signal-reply';
import type { Core } from '../runtime/core';
import type { Ask } from '../runtime/services';
import { linkOrigin, linkReconnectDelay, controlWsUrl, readDiscovery, type LinkGrant } from './model/link-address';

/** The line that is open now. */
interface Line {
  session: LinkControlSession;
  readonly socket: LinkSocket;
  readonly grant: LinkGrant;
  readonly answers: Map<string, (signal: LinkSignal) => void>;
  /** Ends whoever still waits for an answer over it. */
  readonly over: AbortController;
}

type Held = LinkEnd | 'renew';

const RENEW_MS = 30_000;
const DISCOVERY_MS = 1200;
/** Another try may end better. */
const passing: readonly Held[] = ['connect-failed', 'ready-timeout', 'lease-expired', 'server-error', 'grant-expired', 'renew'];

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

export function createLinkControl(core: Core, ask: Ask<'phone' | 'accountCalls', 'allowance' | 'choice'>) {
  const { authentication, calls, clock, deps, read } = core;
  const { appConfig, linkSockets, random } = deps.platform;
  const { linkUrl } = appConfig;
  const isOn = appConfig.linkControl === '1' && linkUrl.trim() !== '';
  let life: AbortController | null = null;
  let line: Line | null = null;
  let revokedLogin = -1;
  /** Outlasts a run: whoever begins anew too often waits, too. */
  let failures = 0;
  let signals = 0;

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

  /** Whether and where the service wants lines. Whatever goes wrong, the one that is known serves. */
  const readLinkDiscovery = async ({ token }: LinkGrant, deviceId: string, signal: AbortSignal) => {
    const origin = linkOrigin(linkUrl);
    if (origin === null) return undefined;
    const url = `${origin}/link/v1/control/discovery?device_id=${encodeURIComponent(deviceId)}`;
    const options = { headers: { Authorization: `Bearer ${token}` }, refuseRedirects: true, signal };
    const reply = await calls.cloud.boundedFetch(url, options, DISCOVERY_MS).catch(() => null);
    return reply !== null && reply.status >= 200 && reply.status < 300 ? readDiscovery(parseJson(reply.text), origin) : undefined;
  };

  /** Settles when the line has ended, or is to be renewed. */
  const hold = async (grant: LinkGrant, early: number, deviceId: string, signal: AbortSignal): Promise<Held> => {
    const remaining = grant.expiresAt - clock.wall();
    const renewAt = clock.wall() + Math.min(remaining, Math.max(1000, remaining - early));
    if (linkSockets === null) {
      await wait(clock, renewAt - clock.wall(), signal);
      return 'renew';
    }
    const sockets = linkSockets;
    const found = await readLinkDiscovery(grant, deviceId, signal);
    signal.throwIfAborted();
    const origin = linkOrigin(linkUrl);
    if (origin === null) return 'protocol-mismatch';
    const [first] = found?.origins ?? [];
    const url =
      first === undefined
        ? controlWsUrl(origin, new URL(linkUrl).pathname, deviceId)
        : controlWsUrl(first, '/link/v1/control/ws', deviceId);

    return new Promise<Held>((resolve) => {
      let stopTimer = () => undefined as void;
      const finish = (end: Held) => {
        stopTimer();
        signal.removeEventListener('abort', leave);
        if (line === held) line = null;
        held.over.abort();
        held.socket.close(end);
        resolve(end);
      };
      const leave = () => {
        finish('renew');
      };
      const look = () => {
        stopTimer();
        held.session = checkDeadline(held.session, clock.wall());
        if (held.session.end !== null) finish(held.session.end);
        else if (clock.wall() >= renewAt) finish('renew');
        else stopTimer = clock.schedule(look, Math.max(1, Math.min(held.session.deadline, renewAt) - clock.wall()));
      };
      const held: Line = {
        grant,
        answers: new Map(),
        over: new AbortController(),
        session: openLinkSession(deviceId, grant.expiresAt, clock.wall()),
        socket: sockets.open(
          url,
          { authorization: `Bearer ${grant.token}` },
          {
            opened: () => undefined,
            message(text) {
              const { session, reply, signal: heard } = receiveLinkFrame(held.session, text, clock.wall());
              held.session = session;
              if (session.ready !== null) failures = 0;
              if (reply !== undefined) held.socket.send(JSON.stringify(reply));
              if (heard !== undefined) held.answers.get(String(heard.payload['requestId']))?.(heard);
              look();
            },
            ended(reason) {
              finish(reason === 'revoked' ? 'revoked' : 'connect-failed');
            },
          },
        ),
      };
      line = held;
      signal.addEventListener('abort', leave, { once: true });
      look();
    });
  };

  /** Until something ends it that another try would not mend. */
  const run = async (signal: AbortSignal): Promise<void> => {
    const login = authentication.read();
    const pause = () => wait(clock, linkReconnectDelay(failures++, random()), signal);
    if (failures > 0) await pause();
    const deviceId = await ask.phone.ensureDeviceSessionId();
    let renewed = 0;
    for (;;) {
      signal.throwIfAborted();
      try {
        const grant = await obtain(deviceId, signal);
        signal.throwIfAborted();
        if (grant === null) return;
        ask.later.allowance.bind(linkUrl, grant);
        // What was renewed early and ends no later is used up first.
        const end = await hold(grant, grant.expiresAt === renewed ? 0 : RENEW_MS, deviceId, signal);
        renewed = end === 'renew' ? grant.expiresAt : 0;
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
    if (!isOn) return undefined;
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
    calls.signalRoutes.register(rtcSignalRoute);
    begin();
    return () => {
      stop();
      calls.signalRoutes.register(null);
      life?.abort(abortError('runtime_ended'));
    };
  });

  /** A way for the offers of one attempt; null when they have to go through the cloud server. */
  async function rtcSignalRoute(computer: string, attemptId: string, signal: AbortSignal): Promise<SendSignal | null> {
    const own = line;
    if (own?.session.ready == null || own.session.isDegraded) return null;
    const found = await readLinkDiscovery(own.grant, own.session.deviceId, signal);
    if (found?.useLink !== true || line !== own) return null;
    return async (offer, limitMs, left) => {
      const budget = new RequestBudget(clock, limitMs, [left, own.over.signal]);
      const signalId = `${attemptId}-${++signals}`;
      try {
        budget.remaining();
        const payload = { type: 'rtc-offer', requestId: signalId, offer };
        const request = { toDeviceId: computer, attemptId, signalId, expiresAt: clock.wall() + limitMs, payload };
        const frame = linkSignalFrame(own.session, request, clock.wall());
        if ('refused' in frame) throw codedError(`link_rtc_${frame.refused}`);
        const answered = new Promise<{ readonly status: number; readonly body: unknown }>((resolve) => {
          own.answers.set(signalId, ({ fromDeviceId, fromRole, attemptId: answeredAttempt, payload: answer }: LinkSignal) => {
            const { type, status, body = {} }: JsonRecord = answer;
            const isOurs = fromDeviceId === computer && fromRole === 'pc' && answeredAttempt === attemptId && type === 'rtc-answer';
            if (isOurs && isWhole(status) && status >= 200 && status <= 599) resolve({ status, body });
          });
        });
        own.socket.send(frame.text);
        return signalReply(await budget.run(() => answered));
      } finally {
        own.answers.delete(signalId);
        budget.dispose();
      }
    };
  }

  return {};
}
