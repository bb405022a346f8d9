// Looks for the computer on all roads at once. Each runner answers a road that has proven itself, or null; none ever fails.
import type { ChannelRoad, LanRoad, Road, TunnelRoad } from '../model/judge-road';
import type { Attempt } from './attempt';

export interface Search extends Attempt {
  /** The account's. */
  readonly token: string;
}

/** What the better roads come to. Whoever is slower to set out, or takes a lesser road, gives them a head start. */
export interface Rivals {
  readonly lan: Promise<LanRoad | null>;
  readonly channel: Promise<ChannelRoad | null>;
}

export interface Runners {
  lan(search: Search): Promise<LanRoad | null>;
  channel(search: Search, rivals: Pick<Rivals, 'lan'>): Promise<ChannelRoad | null>;
  tunnel(search: Search, rivals: Rivals): Promise<TunnelRoad | null>;
}

const nowhere = Promise.resolve(null);

/** The roads in the order in which they prove themselves; ends when no other can come. */
export function race(search: Search, runners: Runners): AsyncGenerator<Road, undefined> {
  const { triesLan, triesChannel, triesTunnel } = search.plan;
  const lan = triesLan ? runners.lan(search) : nowhere;
  const channel = triesChannel ? runners.channel(search, { lan }) : nowhere;
  const tunnel = triesTunnel ? runners.tunnel(search, { lan, channel }) : nowhere;
  return asTheyCome<Road>([lan, channel, tunnel]);
}

async function* asTheyCome<T>(contestants: readonly Promise<T | null>[]): AsyncGenerator<T, undefined> {
  const running = new Map(contestants.map((contestant, lane) => [lane, contestant.then((result) => ({ lane, result }))]));
  while (running.size > 0) {
    const { lane, result } = await Promise.race(running.values());
    running.delete(lane);
    if (result !== null) yield result;
  }
}
