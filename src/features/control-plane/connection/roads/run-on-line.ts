// A line of events begins with the run of the computer's program that speaks on it. This one is opened to hear that, and closed.
import { fieldsOf, parseJson, trimmedOf } from '../../../../../lib/json';
import type { RequestBudget } from '../../../../../lib/request-budget';
import type { Http } from '../../../../platform/http/port';
import { EVENT_STREAM_PATH, eventStreamQuery } from '../../realtime/model/event-stream-query';
import { SseFramer } from '../../realtime/model/sse-framer';

const MOST_BYTES = 65_536;

/** `base`: what stands in front of the paths of the computer. Undefined when it does not say. */
export async function runOnLine(http: Http, base: string, token: string, budget: RequestBudget): Promise<string | undefined> {
  const line = new AbortController();
  const own = budget.child([line.signal]);
  const listen = async () => {
    const url = `${base}${EVENT_STREAM_PATH}?${eventStreamQuery()}`;
    const headers = { Authorization: `Bearer ${token}`, 'accept-encoding': 'identity' };
    const reply = await http.request({ url, method: 'GET', headers, signal: own.signal });
    if (reply.status !== 200) return undefined;
    const framer = new SseFramer(MOST_BYTES);
    for await (const piece of reply.pieces()) {
      for (const { data } of framer.feed(piece)) {
        const { baseline, boot } = fieldsOf(parseJson(data));
        if (baseline === true) return trimmedOf(boot) || undefined;
      }
    }
    return undefined;
  };
  try {
    return await own.run(listen);
  } finally {
    own.dispose();
    line.abort();
  }
}
