// One computer's direct lines to phones: it takes their offers, opens channels and answers calls on them.
import type { Clock } from '../../lib/clock';
import { isText, listOf, textOr, type JsonRecord } from '../../lib/json';
import { DC_CHUNK_V1, DC_REQUEST_CHUNK_FIELD, dcChunkCapability } from '../../shared/mobile-net-core/dc-chunk-format';
import type { Generation } from '../cloud/computers';
import type { Peer, PeerReply } from '../wire/peer';
import { json } from '../wire/reply';
import type { Answered, Answering } from './answering';
import { createChannelServer, type ChannelServer } from './serve-channel';

interface DirectLinesOptions {
  readonly clock: Clock;
  readonly answering: Answering;
  /** The engine, for those who come this way. */
  readonly peer: Peer;
  /** Whether phones find no other way than through a relay. */
  readonly isRelayed: () => boolean;
  readonly generation: () => Generation;
  readonly admits: (ticket: string) => boolean;
}

export interface DirectLines {
  /** Answers an offer, or one more way to reach its phone. */
  offer(input: JsonRecord): Promise<PeerReply>;
  /** Off: phones have to take another way. Lines that are open stay. */
  available: boolean;
  /** Off: no new line may take the place of the one in use. */
  takesOver: boolean;
  /** Those that are open now. */
  readonly open: readonly ChannelServer[];
  /** All lines end without a word. */
  cut(): void;
}

export function createDirectLines({ clock, answering, peer, isRelayed, generation, admits }: DirectLinesOptions): DirectLines {
  const byIceId = new Map<string, Answered>();
  const open = new Set<ChannelServer>();
  /** The newest route that a phone may make the one in use. */
  let route = 0;

  const update = (input: JsonRecord): PeerReply => {
    const line = byIceId.get(textOr(input['ice_id'], ''));
    if (line === undefined) return json({ error: 'unknown_ice_id' }, 404);
    for (const candidate of listOf(input['ice_candidates'])) if (isText(candidate)) line.addCandidate(candidate);
    return json({ candidates: [] });
  };

  const lines: DirectLines = {
    available: true,
    takesOver: true,
    get open() {
      return [...open];
    },
    async offer(input) {
      if (!lines.available || generation() === 'old') return json({ error: 'rtc_unavailable', message: 'No data channel.' }, 503);
      if (!admits(textOr(input['lan_ticket'], ''))) return json({ error: 'ticket_invalid' }, 401);
      if (input['ice_update'] === true) return update(input);
      const own = ++route;
      const server = createChannelServer({
        peer,
        clock,
        caps: DC_CHUNK_V1,
        commit: (asked) => lines.takesOver && asked === own && own === route,
      });
      const line = await answering.answer(textOr(input['offer_sdp'], ''), (channel, label) => {
        server.serve(channel);
        if (label !== 'orvo') return;
        open.add(server);
        channel.listen({
          end() {
            open.delete(server);
            byIceId.delete(iceId);
            line.close();
          },
        });
      });
      const iceId = textOr(input['ice_id'], '');
      byIceId.set(iceId, line);
      const learnt = { ice_id: iceId, rtc_commit_generation: own, parallel_recovery: true, rtc_bulk_channel: input['rtc_bulk_channel'] };
      // Nothing else on this machine tells a relay from a direct way.
      const answer_sdp = isRelayed() ? line.sdp.replaceAll(' typ host', ' typ relay raddr 0.0.0.0 rport 0') : line.sdp;
      return json({ answer_sdp, [DC_REQUEST_CHUNK_FIELD]: dcChunkCapability(), ...(generation() === 'modern' ? learnt : {}) });
    },
    cut() {
      for (const server of open) server.close();
    },
  };
  return lines;
}
