// What an engine knows of its own work: the bytes of its events, its answered calls, and what a phone has told of itself.
import type { Clock } from '../../lib/clock';
import { fieldsOf, parseJson, textOr } from '../../lib/json';
import { utf8ByteLength } from '../../lib/utf8';
import { classifySse } from '../../shared/agent-contract/event-categories';
import type { Peer } from '../wire/peer';
import { json } from '../wire/reply';
import type { Handler } from '../wire/routes';

interface Sent {
  bytes: number;
  frames: number;
}

interface Answered {
  n: number;
  errors: number;
  totalMs: number;
}

/**
 * Totals live in memory for as long as this object does. The engine has to send its frames through
 * counted and its calls through watch, or the routes report nothing of them.
 */
export function createSelfWatch(clock: Clock) {
  let since = clock.wall();
  const sent = new Map<string, Sent>();
  const answered = new Map<string, Answered>();
  let told = '';

  const count = (frame: string) => {
    // The m flag finds the data line below other lines of the frame. A frame without one, such as
    // a bare comment, is not counted.
    const data = /^data: (.*)$/m.exec(frame)?.[1];
    if (data === undefined) return;
    const category = classifySse(textOr(fieldsOf(parseJson(data))['type'], ''));
    const { bytes, frames } = sent.get(category) ?? { bytes: 0, frames: 0 };
    // Counts the payload in UTF-8, without the "data: " before it: a payload of 灯 alone adds 3
    // bytes.
    sent.set(category, { bytes: bytes + utf8ByteLength(data), frames: frames + 1 });
  };
  const sumOf = (field: keyof Sent) => Array.from(sent.values()).reduce((sum, one) => sum + one[field], 0);

  const routes: Readonly<Record<string, Handler>> = {
    'GET /agent/diag/sse-egress': () =>
      json({ totalBytes: sumOf('bytes'), totalFrames: sumOf('frames'), since, byType: Object.fromEntries(sent) }),
    'POST /agent/diag/sse-egress/reset': () => {
      // Moves together with the cleared totals, so they always belong to the time since then. The
      // answered calls stay.
      since = clock.wall();
      sent.clear();
      return json({ ok: true });
    },
    'GET /agent/diag/metrics': () => json({ at: clock.wall(), routes: Object.fromEntries(answered) }),
    'POST /agent/diag/mobile': ({ body }) => {
      told = new TextDecoder().decode(body);
      return json();
    },
  };
  return {
    routes,
    /** What a phone has sent last of its diagnostics. */
    told: () => told,
    async *counted(frames: AsyncIterable<string | Uint8Array>) {
      for await (const frame of frames) {
        // Frames that are already bytes pass through uncounted.
        if (typeof frame === 'string') count(frame);
        yield frame;
      }
    },
    /** The same peer, with the time of each of its answers. */
    watch:
      (peer: Peer): Peer =>
      async (request) => {
        // Monotonic, so that setting the wall clock cannot distort a duration.
        const started = clock.monotonic();
        const reply = await peer(request);
        // The empty text before the first slash takes one of the four places, so three segments
        // remain: /agent/mobile/relay-attachment/download is counted under
        // /agent/mobile/relay-attachment.
        const name = request.url.pathname.split('/').slice(0, 4).join('/');
        // Read after the await, so calls that overlap do not overwrite each other's counts.
        const { n, errors, totalMs } = answered.get(name) ?? { n: 0, errors: 0, totalMs: 0 };
        answered.set(name, { n: n + 1, errors: errors + Number(reply.status >= 400), totalMs: totalMs + clock.monotonic() - started });
        return reply;
      },
  };
}
