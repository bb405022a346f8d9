// A cloud to talk to, in memory. It counts how often each prompt has arrived, and makes the trouble that a test asks for.
import type { CloudChatClient } from '../src/features/control-plane/cloud-chat/client';
import type { CloudChatReceipt } from '../src/features/control-plane/cloud-chat/model/record';

interface Reply {
  readonly id: string;
  readonly request_id: string;
  readonly text: string;
}

type Call = Exclude<keyof CloudChatClient, 'discover'> | 'discover';

export function createMemoryCloud() {
  const arrived = new Map<string, number>();
  const receipts = new Map<string, CloudChatReceipt>();
  const replies: Reply[] = [];
  const calls: Call[] = [];
  const trouble = {
    /** The work is done, the answer is lost; so many times. */
    losesAnswers: 0,
    /** Prompts stay "accepted". */
    thinksForever: false,
    /** Runs before a call answers. */
    during: (_call: Call): unknown => undefined,
  };
  const pass = async <T>(call: Call, work: () => T): Promise<T> => {
    calls.push(call);
    const answer = work();
    await trouble.during(call);
    if (call === 'send' && trouble.losesAnswers > 0) {
      trouble.losesAnswers--;
      throw new TypeError('network request failed');
    }
    return answer;
  };
  const settle = (id: string, state: string) => {
    const receipt = { request_id: id, state, cursor: String(replies.length) };
    receipts.set(id, receipt);
    return receipt;
  };

  const client: CloudChatClient = {
    discover: () => pass('discover', () => 'cloud-1'),
    create: () => pass('create', () => '0'),
    lookup: (_scope, id) => pass('lookup', () => receipts.get(id)),
    send: (_scope, id, text) =>
      pass('send', () => {
        arrived.set(id, (arrived.get(id) ?? 0) + 1);
        if (trouble.thinksForever) return settle(id, 'accepted');
        replies.push({ id: `r-${id}`, request_id: id, text: `关于「${text}」` });
        return settle(id, 'completed');
      }),
    async read(_scope, cursor, merge) {
      const news = await pass('read', () => replies.slice(Number(cursor)));
      // In pieces, as they come.
      for (const [at, reply] of news.entries()) await merge([reply], String(Number(cursor) + at + 1));
    },
    cancel: (_scope, id) => pass('cancel', () => settle(id, 'cancelled')),
  };
  return {
    client,
    trouble,
    calls,
    /** How often each prompt has arrived. */
    arrivals: () => [...arrived.values()],
    /** What it was thinking about is answered. */
    answer(text: string) {
      for (const [id, { state }] of receipts) {
        if (state !== 'accepted') continue;
        replies.push({ id: `r-${id}`, request_id: id, text });
        settle(id, 'completed');
      }
    },
  };
}
