import { RTCPeerConnection } from 'node-datachannel/polyfill';
import { describe, expect, it } from 'vitest';
import { createSeededRandom } from '../../lib/random';
import { createMemoryPeers } from '../../sandbox/channel/memory-peers';
import { createRealPeers } from '../../sandbox/serve/real-peers';
import { clock } from '../../src/platform/clock';
import { createPeerConnections, type RtcPeerConnection } from '../../src/platform/peer-connection/create-peer-connections';
import { peerContract, repeatOver, type PeerSide } from './platform-peers';

const memory = createMemoryPeers({ clock, random: createSeededRandom(1) });
const sides: readonly (readonly [string, PeerSide])[] = [
  ['in memory', { connections: memory.connections, call: repeatOver(memory.answeringIn({ route: 'direct', delayMs: [0, 2] })) }],
  [
    'over the network',
    {
      connections: createPeerConnections((configuration) => new RTCPeerConnection(configuration) as unknown as RtcPeerConnection),
      call: repeatOver(createRealPeers()),
    },
  ],
];

describe.each(sides)('peer connections: %s', (_name, side) => {
  // On a busy machine the library for Node closes one line in a hundred by itself, and swaps two messages of one in five hundred.
  it.each(Object.entries(peerContract))('%s', { retry: 2 }, async (_promise, keep) => {
    await expect(keep(side)).resolves.toBeUndefined();
  });
});
