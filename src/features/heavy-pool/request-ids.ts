// Names for requests to the paid pool that cost money when they are made twice. A name is on disk before its request leaves, and
// goes when that is confirmed: whatever happens between, the next try is the same request.
import type { Clock } from '../../../lib/clock';
import { tellUser } from '../../../lib/coded-error';
import type { Random } from '../../../lib/random';
import { sha256HexOfText } from '../../../lib/sha256';
import type { ContentCache } from '../../platform/content-cache/port';
import { deviceCopy } from '../control-plane/core/copy/copy';

interface RequestIdsDeps {
  readonly contentCache: Pick<ContentCache, 'readContentCache' | 'writeContentCache' | 'deleteContentCache' | 'takeTurn'>;
  readonly clock: Pick<Clock, 'wall'>;
  readonly random: Random;
}

interface HeavyIntent {
  readonly id: string;
  settle(): Promise<void>;
}

export interface RequestIds {
  /** The same for the same parts until it is settled. */
  acquireHeavyIntent(kind: 'create' | 'read', parts: readonly (string | number)[]): Promise<HeavyIntent>;
  /** Work of one name runs one piece after another, also when another page of the app begins it. */
  takeTurn: ContentCache['takeTurn'];
}

const SETTLED = 'settled';
const lengths = { create: 64, read: 32 } as const;

export function createRequestIds({ contentCache, clock, random }: RequestIdsDeps): RequestIds {
  return {
    takeTurn: contentCache.takeTurn,
    async acquireHeavyIntent(kind, parts) {
      const length = lengths[kind];
      const key = `orvo.mobile.heavy-intent.v1.${sha256HexOfText(JSON.stringify([kind, ...parts]))}`;
      const id = await contentCache.takeTurn(key, async () => {
        const known = await contentCache.readContentCache(key);
        if (known !== null && known !== SETTLED) {
          if (known.length !== length || !/^[0-9a-f]+$/.test(known)) throw tellUser(deviceCopy().heavy.transfer.intent);
          return known;
        }
        const made = sha256HexOfText(JSON.stringify([key, clock.wall(), random()])).slice(0, length);
        await contentCache.writeContentCache(key, made);
        return made;
      });
      return {
        id,
        settle: () =>
          contentCache.takeTurn(key, async () => {
            if ((await contentCache.readContentCache(key)) !== id) return;
            // A key that cannot be deleted must not name the next request.
            await contentCache.writeContentCache(key, SETTLED);
            await contentCache.deleteContentCache(key).catch(() => undefined);
          }),
      };
    },
  };
}
