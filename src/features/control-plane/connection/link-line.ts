// The line to the link service: opened with a grant, held up to its deadlines, and ready for offers of a channel to the computer.
import { wait } from '../../../../lib/clock';
import { codedError } from '../../../../lib/coded-error';
import { isWhole, parseJson, type JsonRecord } from '../../../../lib/json';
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
import type { SendSignal } from '../peers/exchange-offer';
import { signalReply } from '../peers/model/signal-reply';
import type { Core } from '../runtime/core';
import { controlWsUrl, linkOrigin, readDiscovery, type LinkGrant } from './model/link-address';

interface Line {
  session: LinkControlSession;
  readonly socket: LinkSocket;
  readonly grant: LinkGrant;
  readonly answers: Map<string, (signal: LinkSignal) => void>;
  /** Ends whoever still waits for an answer over it. */
  readonly over: AbortController;
}

interface LineRequest {
  readonly grant: LinkGrant;
  readonly deviceId: string;
  /** On the wall clock. */
  readonly renewAt: number;
  readonly onReady: () => void;
}

const DISCOVERY_MS = 1200;

export function createLinkLine({ calls, clock, deps }: Pick<Core, 'calls' | 'clock' | 'deps'>) {
  const { appConfig, linkSockets } = deps.platform;
  const { linkUrl } = appConfig;
  const origin = linkOrigin(linkUrl);
  /** The one that is open now. */
  let line: Line | null = null;
  let signals = 0;

  /** Whether and where the service wants lines; undefined when it does not say. */
  const readLinkDiscovery = async ({ token }: LinkGrant, deviceId: string, signal: AbortSignal) => {
    if (origin === null) return undefined;
    const url = `${origin}/link/v1/control/discovery?device_id=${encodeURIComponent(deviceId)}`;
    const options = { headers: { Authorization: `Bearer ${token}` }, refuseRedirects: true, signal };
    const reply = await calls.cloud.boundedFetch(url, options, DISCOVERY_MS).catch(() => null);
    return reply !== null && reply.status >= 200 && reply.status < 300 ? readDiscovery(parseJson(reply.text), origin) : undefined;
  };

  const sendOffer =
    (own: Line, computer: string, attemptId: string): SendSignal =>
    async (offer, limitMs, left) => {
      const budget = new RequestBudget(clock, limitMs, [left, own.over.signal]);
      const signalId = `${attemptId}-${++signals}`;
      try {
        budget.remaining();
        const payload = { type: 'rtc-offer', requestId: signalId, offer };
        const request = { toDeviceId: computer, attemptId, signalId, expiresAt: clock.wall() + limitMs, payload };
        const frame = linkSignalFrame(own.session, request, clock.wall());
        if ('refused' in frame) throw codedError(`link_rtc_${frame.refused}`);
        const answered = new Promise<{ readonly status: number; readonly body: unknown }>((resolve) => {
          own.answers.set(signalId, ({ fromDeviceId, fromRole, attemptId: answeredAttempt, payload: answer }) => {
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

  return {
    /** Settles when the line has ended, or is to be renewed. Where the platform has no such lines it only waits. */
    async hold({ grant, deviceId, renewAt, onReady }: LineRequest, signal: AbortSignal): Promise<LinkEnd | 'renew'> {
      if (linkSockets === null) {
        await wait(clock, renewAt - clock.wall(), signal);
        return 'renew';
      }
      const found = await readLinkDiscovery(grant, deviceId, signal);
      signal.throwIfAborted();
      if (origin === null) return 'protocol-mismatch';
      const [wanted] = found?.origins ?? [];
      const path = wanted === undefined ? new URL(linkUrl).pathname : '/link/v1/control/ws';
      const url = controlWsUrl(wanted ?? origin, path, deviceId);

      return new Promise((resolve) => {
        let stopTimer = () => undefined as void;
        const finish = (end: LinkEnd | 'renew') => {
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
        const hear = (text: string) => {
          const { session, reply, signal: heard } = receiveLinkFrame(held.session, text, clock.wall());
          held.session = session;
          if (session.ready !== null) onReady();
          if (reply !== undefined) held.socket.send(JSON.stringify(reply));
          if (heard !== undefined) held.answers.get(String(heard.payload['requestId']))?.(heard);
          look();
        };
        const ended = (reason: string) => {
          finish(reason === 'revoked' ? 'revoked' : 'connect-failed');
        };
        const held: Line = {
          grant,
          answers: new Map(),
          over: new AbortController(),
          session: openLinkSession(deviceId, grant.expiresAt, clock.wall()),
          socket: linkSockets.open(url, { authorization: `Bearer ${grant.token}` }, { message: hear, ended }),
        };
        line = held;
        signal.addEventListener('abort', leave, { once: true });
        look();
      });
    },

    /** A way for the offers of one attempt; null when they have to go through the cloud server. */
    async rtcSignalRoute(computer: string, attemptId: string, signal: AbortSignal): Promise<SendSignal | null> {
      const own = line;
      if (own?.session.ready == null || own.session.isDegraded) return null;
      const found = await readLinkDiscovery(own.grant, own.session.deviceId, signal);
      return found?.useLink === true && line === own ? sendOffer(own, computer, attemptId) : null;
    },
  };
}
