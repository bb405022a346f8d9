// The phone's side of a new connection, up to an offer that is worth sending.
import type { Clock } from '../../../../lib/clock';
import type { DataChannel, PeerConnection, PeerConnections } from '../../../platform/peer-connection/port';
import { RTC_WAITS } from '../connection/model/rtc-waits';
import type { ChannelAttempt } from './channel-attempt';
import { ICE_GATHER_MAX_MS, whenGathered, whenSeeded } from './gather-candidates';
import { effectiveTurnUrls, type TurnCredentialsCache } from './turn-credentials';

const MAIN_CHANNEL = 'orvo';
const STUN_PORT = 3478;

interface PrepareOfferDeps {
  readonly clock: Clock;
  readonly connections: PeerConnections;
  readonly turn: Pick<TurnCredentialsCache, 'fetchTurnCredentials'>;
}

interface PreparedOffer {
  readonly connection: PeerConnection;
  readonly channel: DataChannel;
}

export async function prepareOffer({ clock, connections, turn }: PrepareOfferDeps, attempt: ChannelAttempt): Promise<PreparedOffer> {
  const { access, budget, probe, mark, searching } = attempt;
  const setup = budget.child([], RTC_WAITS.setupMs);
  try {
    const relays = await turn.fetchTurnCredentials(access, setup);
    mark('rtcCredentialsAt');
    if (relays !== null) probe.seg('turn_cred');
    attempt.relayAvailable = relays !== null;

    const { hostname } = new URL(access.config.serverBaseUrl);
    const stun = { urls: [`stun:${hostname}:${STUN_PORT}`] };
    const creating = connections.create(
      relays === null ? [stun] : [stun, { urls: effectiveTurnUrls(relays), username: relays.username, credential: relays.credential }],
    );
    const connection = await setup
      .run(() => creating)
      .catch((error: unknown) => {
        // Nobody will take it any more.
        void creating.then(
          (late) => {
            late.close();
          },
          () => undefined,
        );
        throw error;
      });
    attempt.connection = connection;
    connection.listen({
      ice() {
        if (connection.ice === 'connected' || connection.ice === 'completed') probe.seg('ice');
      },
    });
    const channel = connection.createChannel(MAIN_CHANNEL);
    await setup.run(() => connection.offer());
    mark('rtcLocalDescriptionAt');

    const limit = Math.min(ICE_GATHER_MAX_MS, setup.remaining());
    void whenGathered(connection, clock, limit, searching).then(() => {
      mark('rtcGatheredAt');
    });
    await setup.run(() => whenSeeded(connection, clock, limit, searching));
    return { connection, channel };
  } finally {
    setup.dispose();
  }
}
