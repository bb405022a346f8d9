import { expect, it } from 'vitest';
import { createManualClock } from '../../../../lib/manual-clock';
import type { PeerConnection, PeerConnectionEvents } from '../../../platform/peer-connection/port';
import { trickle, type TrickleUpdate } from './trickle';

it('tells each way once it is found, in numbered updates that go out again until they are taken', async () => {
  const clock = createManualClock();
  const ears = new Set<PeerConnectionEvents>();
  const connection = {
    localSdp: 'a=candidate:1 first\r\n',
    gathering: 'gathering',
    listen(events: PeerConnectionEvents) {
      ears.add(events);
      return () => ears.delete(events);
    },
  };
  const find = (candidate: string, gathering = 'gathering') => {
    connection.localSdp += candidate;
    connection.gathering = gathering;
    for (const { candidate: told } of ears) told?.(null);
  };
  const sent: (TrickleUpdate & { readonly at: number })[] = [];
  const found: string[] = [];
  const replies: (object | null)[] = [{ candidates: ['candidate:9 theirs'] }, null, {}, { resend: [7, 1] }, {}];
  const done = trickle({
    connection: connection as unknown as PeerConnection,
    clock,
    signal: new AbortController().signal,
    found: (candidate) => found.push(candidate),
    send(update) {
      sent.push({ ...update, at: clock.monotonic() });
      const reply = replies.shift();
      return reply === null ? Promise.reject(new Error('request_timeout')) : Promise.resolve(reply);
    },
  });
  await clock.advance(1000);
  find('a=candidate:2 second\r\n');
  await clock.advance(1000);
  find('a=candidate:3 third\r\n', 'complete');
  await clock.advance(1000);
  await done;
  expect(sent.map(({ at, seq, candidates, complete }) => [at, seq, candidates.join(), complete])).toEqual([
    [250, 1, 'candidate:1 first', false],
    [1000, 2, 'candidate:2 second', false],
    [1150, 2, 'candidate:2 second', false],
    [2000, 3, 'candidate:3 third', true],
    [2150, 1, 'candidate:1 first', false],
  ]);
  expect([found, ears.size, clock.pending()]).toEqual([['candidate:9 theirs'], 0, 0]);
});
