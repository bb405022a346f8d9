// The link service's lines to phones: who holds a grant is welcome, is pinged, and reaches the own computers with offers.
import type { Clock } from '../../lib/clock';
import { fieldsOf, parseJson, textOr, type JsonRecord } from '../../lib/json';
import type { SocketEvents } from '../../src/platform/link-socket/port';
import type { PeerReply } from '../wire/peer';

/**
 * The two differ in time: tell delivers a little later, end takes effect at once.
 */
interface Line {
  tell(frame: JsonRecord): void;
  end(reason: string): void;
}

interface LinkLinesOptions {
  readonly clock: Clock;
  /** Brings an offer to a computer. */
  readonly offer: (computer: string, offer: JsonRecord) => Promise<PeerReply>;
}

const HEARTBEAT_MS = 15_000;

export function createLinkLines({ clock, offer }: LinkLinesOptions) {
  // Being in this set is what makes a line alive. Delayed work checks it before it runs.
  const open = new Set<Line>();
  // Both are read at the moment of use and handed out below, so a caller can switch them while
  // lines are open.
  const manners = { welcomes: true, pings: true };
  const counted = { opened: 0, signals: 0 };

  return {
    manners,
    counted,
    /** Every line ends, for this reason. */
    end(reason: string): void {
      // Lines remove themselves from the set during this loop, which a Set allows without skipping
      // others.
      for (const line of open) line.end(reason);
    },
    tell(frame: JsonRecord): void {
      for (const line of open) line.tell(frame);
    },
    sockets: {
      open(url: string, headers: Readonly<Record<string, string>>, { message, ended }: SocketEvents) {
        counted.opened++;
        const query = new URL(url).searchParams;
        // Does nothing until the first ping is scheduled, so a line can end before its welcome.
        let stop = () => undefined as void;
        // Puts work off by 5 ms and drops it if the line is gone by then, so nothing reaches a
        // listener after the end.
        const later = (work: () => void) =>
          clock.schedule(() => {
            if (open.has(line)) work();
          }, 5);
        const line: Line = {
          tell(frame) {
            later(() => {
              message(JSON.stringify(frame));
            });
          },
          end(reason) {
            stop();
            // The deletion succeeds only once, so the listener hears of the end a single time even
            // if end is called again.
            if (open.delete(line)) ended(reason);
          },
        };
        open.add(line);
        const ping = () => {
          if (manners.pings) line.tell({ type: 'ping', at: clock.wall() });
          // The next ping is scheduled even while pings are off, so they resume by themselves when
          // switched on again.
          stop = clock.schedule(ping, HEARTBEAT_MS);
        };
        later(() => {
          // A missing header gives undefined, which is not true either and so is refused as well.
          // The delay lets the caller receive its socket before the line can end.
          if (headers['authorization']?.startsWith('Bearer grant.') !== true) {
            line.end('grant_invalid');
            return;
          }
          // Without a welcome the line stays open but silent: the heartbeat does not start either.
          if (!manners.welcomes) return;
          const names = { writer_id: 'w1', incarnation: 'i1', generation: '1', instance_id: 'sandbox' };
          const facts = { protocol: query.get('protocol'), role: query.get('role'), device_id: query.get('device_id') };
          // The presence lasts three heartbeats, 45 seconds from now.
          const lease = { presence_expires_at: clock.wall() + 3 * HEARTBEAT_MS, heartbeat_ms: HEARTBEAT_MS };
          line.tell({ type: 'ready', ...facts, ...names, ...lease });
          stop = clock.schedule(ping, HEARTBEAT_MS);
        });
        const answer = async (frame: JsonRecord) => {
          counted.signals++;
          const { requestId, offer: asked } = fieldsOf(frame['payload']);
          const computer = textOr(frame['to_device_id'], '');
          // Nothing is sent until the computer has replied, so the acknowledgement follows the
          // offer's outcome. If the line closes meanwhile, both frames are dropped.
          const { status, body } = await offer(computer, fieldsOf(asked));
          const payload = { type: 'rtc-answer', requestId, status, body: parseJson(typeof body === 'string' ? body : '') };
          line.tell({ type: 'signal_ack', signal_id: frame['signal_id'] });
          const from = { from_device_id: computer, from_role: 'pc', attempt_id: frame['attempt_id'] };
          // The reply has an id made from the request's, so s1 is answered by re-s1, and it
          // expires after 5 seconds.
          line.tell({ type: 'signal', signal_id: `re-${String(frame['signal_id'])}`, ...from, expires_at: clock.wall() + 5000, payload });
        };
        return {
          send(text: string) {
            const frame = fieldsOf(parseJson(text));
            // Other frames, such as replies to a ping, are ignored.
            if (frame['type'] === 'signal') void answer(frame);
          },
          close() {
            // The client closed the line itself, so the timer stops and the listener is not told
            // of an end.
            stop();
            open.delete(line);
          },
        };
      },
    },
  };
}
