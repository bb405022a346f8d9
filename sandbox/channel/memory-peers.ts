// Direct lines within this process, on the simulation's clock: phones create them, computers answer.
import { wait, type Clock } from '../../lib/clock';
import { codedError } from '../../lib/coded-error';
import { createListeners } from '../../lib/listeners';
import type { Random } from '../../lib/random';
import { utf8ByteLength } from '../../lib/utf8';
import type {
  DataChannel,
  DataChannelEvents,
  PeerConnection,
  PeerConnectionEvents,
  PeerConnections,
} from '../../src/platform/peer-connection/port';
import type { Answering } from './answering';

/** How the two ends find each other; it may change between lines. */
export interface Terrain {
  /** "none": they do not. */
  route: 'direct' | 'relay' | 'none';
  /** How long a frame takes, at least and at most. */
  delayMs: readonly [number, number];
  /** Everything is lost on the way, and neither end hears of it. */
  isDead?: boolean;
}

interface MemoryPeers {
  /** For the phones. */
  readonly connections: PeerConnections;
  /** For the computers, each in its own terrain. */
  answeringIn(terrain: Terrain): Answering;
}

interface Line {
  readonly terrain: Terrain;
  readonly hear: (channel: DataChannel, label: string) => void;
}

/**
 * Both sides share the two collections in here. A phone's offer puts its id into offers, the
 * computer's answer puts a line under the same id into answers, and acceptAnswer finds it there.
 * The id travels inside the SDP, so the texts have to pass between the ends with their o= line
 * whole.
 */
export function createMemoryPeers({ clock, random }: { readonly clock: Clock; readonly random: Random }): MemoryPeers {
  const offers = new Set<string>();
  const answers = new Map<string, Line>();
  let serial = 0;
  // Reads back what sdpOf wrote: "o=line-1" gives line-1. A text without such a line gives a blank
  // id, which no offer has, so answering it is rejected.
  const idOf = (sdp: string) => /^o=(\S+)/m.exec(sdp)?.[1] ?? '';
  const sdpOf = (id: string) => `v=0\r\no=${id}\r\na=candidate:1 1 udp 2122260223 192.168.1.20 50000 typ host\r\n`;

  const connect = (): PeerConnection => {
    const id = `line-${++serial}`;
    const events = createListeners<keyof PeerConnectionEvents>();
    const channels: { readonly label: string; readonly ends: ReturnType<typeof createPair> }[] = [];
    let line: Line | undefined;
    let gathering: PeerConnection['gathering'] = 'new';
    let ice: PeerConnection['ice'] = 'new';
    // Sets the state before telling, so that a listener which reads ice sees "connected".
    const connectIce = () => {
      ice = 'connected';
      events.tell('ice');
    };
    const open = ({ label, ends }: (typeof channels)[number]) => {
      // Channels are usually created before the line is up. They are passed over here and opened
      // by acceptAnswer once it connects.
      if (line === undefined || ice !== 'connected') return;
      ends.open(line.terrain);
      // Comes after the pair has opened, so the computer's side receives a channel that can
      // already send and hears no "open" event for it.
      line.hear(ends.computer, label);
    };
    return {
      createChannel(label) {
        const channel = { label, ends: createPair(clock, random) };
        channels.push(channel);
        // Serves channels created on a line that is already connected. The delay of 0 lets the
        // caller attach its listeners to the returned end before "open" is told.
        clock.schedule(() => {
          open(channel);
        }, 0);
        return channel.ends.phone;
      },
      offer() {
        offers.add(id);
        // There is nothing to gather, so it is complete at once. The state is set before the
        // events, because localSdp stays blank while it is "new".
        gathering = 'complete';
        events.tell('candidate');
        events.tell('gathering');
        return Promise.resolve();
      },
      get localSdp() {
        return gathering === 'new' ? '' : sdpOf(id);
      },
      get gathering() {
        return gathering;
      },
      get ice() {
        return ice;
      },
      acceptAnswer(sdp) {
        line = answers.get(idOf(sdp));
        if (line === undefined) return Promise.reject(codedError('no_such_answer'));
        const { terrain } = line;
        // Connecting takes three times the least delay: with delayMs [20, 60] the line is up after
        // 60 ms. The promise resolves before that, so callers learn of the connection from the
        // "ice" event.
        clock.schedule(() => {
          // With route "none" nothing is told and ice stays "new", so the phone has to give up by
          // its own timeout. The route is read when the time has come, and a change made meanwhile
          // counts.
          if (ice === 'closed' || terrain.route === 'none') return;
          connectIce();
          for (const channel of channels) open(channel);
        }, 3 * terrain.delayMs[0]);
        return Promise.resolve();
      },
      addCandidate: () => Promise.resolve(),
      statistics() {
        const candidateType = line?.terrain.route === 'relay' ? 'relay' : 'host';
        return Promise.resolve([
          { type: 'transport', selectedCandidatePairId: 'pair' },
          { id: 'pair', type: 'candidate-pair', localCandidateId: 'phone', remoteCandidateId: 'computer' },
          { id: 'phone', candidateType, protocol: 'udp', address: '192.168.1.20' },
          { id: 'computer', candidateType: 'host', protocol: 'udp', address: '192.168.1.10' },
        ]);
      },
      close() {
        // Closing twice does nothing more. The channels end on both sides, but no "ice" event is
        // told.
        if (ice === 'closed') return;
        ice = 'closed';
        for (const { ends } of channels) ends.cut();
      },
      listen: (heard) =>
        events.add((name) => {
          // A null candidate is WebRTC's sign that no more will come.
          if (name === 'candidate') heard.candidate?.(null);
          else heard[name]?.();
        }),
    };
  };

  return {
    connections: { create: () => Promise.resolve(connect()) },
    answeringIn: (terrain) => ({
      answer(offer, hear) {
        const id = idOf(offer);
        if (!offers.has(id)) return Promise.reject(codedError('no_such_offer'));
        // Keeps the terrain object itself and not a copy, so later changes to it reach lines that
        // are already open.
        answers.set(id, { terrain, hear });
        return Promise.resolve({
          sdp: sdpOf(id),
          addCandidate: () => undefined,
          close() {
            answers.delete(id);
          },
        });
      },
    }),
  };
}

/** The two ends of one channel. What one sends the other hears in the same order, after a while. */
function createPair(clock: Clock, random: Random) {
  let state: DataChannel['readyState'] = 'connecting';
  // Stands in until open sets the real one; send refuses before that, so its delays are not used.
  let terrain: Terrain = { route: 'none', delayMs: [0, 0] };
  const ends = [createListeners<[keyof DataChannelEvents, string]>(), createListeners<[keyof DataChannelEvents, string]>()] as const;
  const tell = (name: keyof DataChannelEvents) => {
    for (const end of ends) end.tell([name, '']);
  };
  const cut = () => {
    // Either end may close, and the peer connection too, yet both ends hear "end" just once.
    if (state === 'closed') return;
    state = 'closed';
    tell('end');
  };
  const endOf = (own: (typeof ends)[number], other: (typeof ends)[number]): DataChannel => {
    let last = Promise.resolve();
    let waiting = 0;
    return {
      get readyState() {
        return state;
      },
      get bufferedAmount() {
        return waiting;
      },
      send(text) {
        // Thrown at once rather than through a promise, so callers have to look at readyState
        // first or catch it.
        if (state !== 'open') throw codedError('data_channel_not_open');
        const bytes = utf8ByteLength(text);
        const [least, most] = terrain.delayMs;
        // The delay lies between the two bounds: for [20, 60] and a random 0.5 it is 40 ms. It
        // starts at sending, so frames travel side by side.
        const arrival = wait(clock, Math.round(least + random() * (most - least)));
        waiting += bytes;
        // Waiting for the frame before keeps the order. If one takes 50 ms and the next, sent at
        // the same moment, takes 30, the second is heard after the first, at 50.
        last = Promise.all([last, arrival]).then(() => {
          waiting -= bytes;
          // Looked at on arrival: frames still under way when the channel closes are lost. On a
          // dead line the sender's bufferedAmount falls all the same, so it notices nothing.
          if (state === 'open' && terrain.isDead !== true) other.tell(['message', text]);
        });
      },
      close: cut,
      listen: (events) =>
        own.add(([name, text]) => {
          events[name]?.(text);
        }),
    };
  };
  return {
    phone: endOf(...ends),
    computer: endOf(ends[1], ends[0]),
    open(between: Terrain) {
      if (state !== 'connecting') return;
      terrain = between;
      // Set before telling, so that a listener may send from within "open".
      state = 'open';
      tell('open');
    },
    cut,
  };
}
