/*
 * Holds the promises that an HTTP client must keep, as named checks that take a client and a
 * server address. Each sends real requests and compares what comes back with `same`; where a
 * failure is expected, `fails` hands over the error for a closer look. The routes and their
 * replies belong to the server, so a change there can break the checks here.
 */
import type { Http, HttpReply } from '../../src/platform/http/port';
import { fails, same, type Contract } from './contract';

export interface Line {
  readonly http: Http;
  /** Where the server of `serve-http.ts` answers, without "/" at the end. */
  readonly server: string;
}

/**
 * Only a `TypeError` counts, the kind with which the standard fetch reports a network failure.
 */
const failsLikeANetwork = async (work: () => Promise<unknown>) => {
  same((await fails(work)) instanceof TypeError, true);
};

export const httpContract: Contract<Line> = {
  async 'hands over what the server said, whatever the status'({ http, server }) {
    const sent = await http.request({
      url: `${server}/echo`,
      method: 'POST',
      headers: { 'content-type': 'application/json' },
      body: '{"text":"你好"}',
    });
    // 418 is an error status, and still the request must resolve with its headers and body
    // readable.
    same([sent.status, sent.headers['x-seen'], JSON.parse(await sent.text())], [418, 'POST application/json', { text: '你好' }]);
    // The pattern repeats after 251 bytes, so a lost or swapped block of 256, or of a larger power
    // of two, would show.
    const bytes = Uint8Array.from({ length: 300_000 }, (_, at) => at % 251);
    const echoed = await (await http.request({ url: `${server}/echo`, method: 'PUT', body: bytes })).bytes();
    same([echoed.length, echoed.every((byte, at) => byte === at % 251)], [300_000, true]);
    same(await (await http.request({ url: `${server}/packed`, method: 'GET' })).text(), 'packed '.repeat(1000));
    // A reply to HEAD may announce a length yet has no body, which must not be taken for a body
    // cut short.
    same((await (await http.request({ url: `${server}/echo`, method: 'HEAD' })).bytes()).length, 0);
  },
  async 'fails when the network does, also in mid-body'({ http, server }) {
    await failsLikeANetwork(() => http.request({ url: 'http://127.0.0.1:1/', method: 'GET' }));
    // The request itself must succeed here; the failure may come only when the body is read.
    const cut = await http.request({ url: `${server}/cut`, method: 'GET' });
    await failsLikeANetwork(() => cut.text());
  },
  async 'follows a redirect unless it is refused'({ http, server }) {
    const request = { url: `${server}/redirect`, method: 'GET' };
    same(await (await http.request(request)).text(), 'arrived');
    await failsLikeANetwork(() => http.request({ ...request, refuseRedirects: true }));
  },
  async 'ends with the reason of its signal at every stage'({ http, server }) {
    const reason = new Error('request_timeout');
    // The five stages abort before the request, while the reply is awaited, while the body is
    // being read, between reply and reading, and between two pieces.
    const stages: readonly ((signal: AbortSignal, abort: () => void) => Promise<unknown>)[] = [
      (signal, abort) => {
        abort();
        return http.request({ url: `${server}/echo`, method: 'GET', signal });
      },
      (signal, abort) => {
        setTimeout(abort, 20);
        return http.request({ url: `${server}/silence`, method: 'GET', signal });
      },
      async (signal, abort) => {
        const reply: HttpReply = await http.request({ url: `${server}/events`, method: 'GET', signal });
        setTimeout(abort, 20);
        return reply.text();
      },
      async (signal, abort) => {
        const reply = await http.request({ url: `${server}/events`, method: 'GET', signal });
        abort();
        return reply.text();
      },
      async (signal, abort) => {
        const reply = await http.request({ url: `${server}/events`, method: 'GET', signal });
        // After the abort the loop must throw. Ending quietly would make a stopped body look
        // complete.
        for await (const _ of reply.pieces()) abort();
      },
    ];
    for (const stage of stages) {
      // An aborted controller stays aborted, so each stage needs its own.
      const controller = new AbortController();
      const failure = await fails(() =>
        stage(controller.signal, () => {
          controller.abort(reason);
        }),
      );
      // Compares identity: the caller must get the very object it aborted with, not a wrapper or a
      // copy.
      same(failure === reason, true);
    }
  },
  async 'hands on a body while it is open, and does not fall behind when it is read slowly'({ http, server }) {
    const controller = new AbortController();
    // A peer that compresses may hold pieces back.
    const headers = { 'accept-encoding': 'identity' };
    const reply = await http.request({ url: `${server}/events`, method: 'GET', headers, signal: controller.signal });
    same([reply.status, reply.headers['content-type']], [200, 'text/event-stream']);
    const sent = 'data: 你好 😀\n\nda';
    // The text takes 21 bytes in UTF-8, as many as there are pieces, so characters arrive split.
    // One decoder with `stream` on keeps the incomplete bytes until the rest comes.
    const decoder = new TextDecoder();
    let seen = '';
    let looks = 0;
    for await (const piece of reply.pieces()) {
      looks++;
      seen += decoder.decode(piece, { stream: true });
      // Leaves once the whole text is there, without waiting for the body to end.
      if (seen.length >= sent.length) break;
      // During each pause further pieces arrive. A client that joins what is waiting needs few
      // rounds, while one that hands on piece by piece would need 21.
      await new Promise((resolve) => setTimeout(resolve, 100));
    }
    // It was sent in 21 pieces.
    same([seen, looks <= 10], [sent, true]);
    controller.abort();
  },
};
