/*
 * Runs each promise of `peerContract` over peer connections in memory. All tests share one side,
 * whose other end repeats what it hears, and whose random source starts from a fixed seed.
 */
import { expect, it } from 'vitest';
import { createSeededRandom } from '../../lib/random';
import { createMemoryPeers } from '../../sandbox/channel/memory-peers';
import { clock } from '../../src/platform/clock';
import { peerContract, repeatOver } from './platform-peers';

const { connections, answeringIn } = createMemoryPeers({ clock, random: createSeededRandom(1) });
const side = { connections, call: repeatOver(answeringIn({ route: 'direct', delayMs: [0, 2] })) };

// The browser's own keep it in tests/browser/platform-peers.test.ts.
it.each(Object.entries(peerContract))('peer connections in memory: %s', async (_promise, keep) => {
  await expect(keep(side)).resolves.toBeUndefined();
});
