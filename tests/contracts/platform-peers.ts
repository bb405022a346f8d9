/*
 * Holds the promises that peer connections must keep, whoever provides them. Each check begins
 * with `connect`, which goes through offer, gathering, answer and opening and exchanges one
 * greeting. Texts then go to a machine that repeats them, and the echo is compared. Listeners are
 * set up before the step that triggers them, because an event that has passed is not waited for
 * again.
 */
import type { Answering } from '../../sandbox/channel/answering';
import type { DataChannel, PeerConnection, PeerConnections } from '../../src/platform/peer-connection/port';
import { fails, same, type Contract } from './contract';

export interface PeerSide {
  readonly connections: PeerConnections;
  /** Hands an offer to a machine that repeats what it hears, and answers its answer. */
  readonly call: (offer: string) => Promise<string>;
}

/** The machine at the other end. */
export const repeatOver = (answering: Answering) => async (offer: string) => {
  const { sdp } = await answering.answer(offer, (channel) => {
    channel.listen({
      message(text) {
        if (text === 'bye') channel.close();
        else channel.send(text);
      },
    });
  });
  return sdp;
};

/**
 * Resolves on the next such event. If it has already happened, the promise may stay open, so
 * callers ask before they cause it.
 */
const told = (channel: DataChannel, what: 'open' | 'end') => new Promise<void>((resolve) => channel.listen({ [what]: resolve }));

function heard(channel: DataChannel, count: number): Promise<readonly string[]> {
  return new Promise((resolve) => {
    const texts: string[] = [];
    const forget = channel.listen({
      message(text) {
        // `push` returns the new length, which serves as the counter. With the last expected text
        // the listener leaves before resolving, so later texts do not get into the list. `count`
        // must be at least 1.
        if (texts.push(text) < count) return;
        forget();
        resolve(texts);
      },
    });
  });
}

const gathered = (peer: PeerConnection) =>
  new Promise<void>((resolve) => {
    const look = () => {
      if (peer.gathering === 'complete') resolve();
    };
    peer.listen({ gathering: look });
    // Gathering may be complete before anyone listens, and then no further event would come.
    look();
  });

async function connect({ connections, call }: PeerSide): Promise<{ readonly peer: PeerConnection; readonly channel: DataChannel }> {
  const peer = await connections.create([]);
  // The channel must exist before the offer, since the offer describes what the connection will
  // carry.
  const channel = peer.createChannel('first');
  same(channel.readyState, 'connecting');
  const opened = told(channel, 'open');
  await peer.offer();
  // The offer is handed over once, as one text, so its candidates have to be in it by then.
  await gathered(peer);
  same(/^a=candidate:/m.test(peer.localSdp), true);
  await peer.acceptAnswer(await call(peer.localSdp));
  await opened;
  // What comes before anybody listens there may lose its order in the machine's library.
  const greeting = heard(channel, 1);
  channel.send('hello');
  await greeting;
  return { peer, channel };
}

export const peerContract: Contract<PeerSide> = {
  async 'carries texts in their order, and says when all have left'(side) {
    const { peer, channel } = await connect(side);
    same(channel.readyState, 'open');
    // The number in front shows the position, and the filling grows from 0 to 199 * 40 = 7960
    // characters, so small and large texts are mixed in one run.
    const texts = Array.from({ length: 200 }, (_, at) => `${at} 你好 ${'x'.repeat(at * 40)}`);
    const echo = heard(channel, texts.length);
    for (const text of texts) channel.send(text);
    same(await echo, texts);
    // Everything has been echoed, so nothing may still be counted as waiting to leave.
    same(channel.bufferedAmount, 0);
    peer.close();
  },
  async 'opens a second channel beside the first, and says how both ends reach each other'(side) {
    const { peer, channel } = await connect(side);
    // No second offer or answer is made: the open connection must carry the new channel by itself.
    const second = peer.createChannel('second');
    await told(second, 'open');
    // Each channel must hear its own text, so a mix-up between them would show.
    const echoes = Promise.all([heard(channel, 1), heard(second, 1)]);
    channel.send('one');
    second.send('two');
    same(await echoes, [['one'], ['two']]);
    const types = (await peer.statistics()).map((report) => (report as { readonly type: string }).type);
    same(types.includes('candidate-pair'), true);
    peer.close();
  },
  async 'tells when the other end hangs up, and then takes nothing'(side) {
    const { peer, channel } = await connect(side);
    const ended = told(channel, 'end');
    channel.send('bye');
    await ended;
    // Sending on an ended channel must fail aloud, or the text would be lost unnoticed.
    await fails(() => {
      channel.send('anybody there?');
    });
    peer.close();
  },
};
