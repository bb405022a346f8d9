// Small files that phones leave at the cloud server for a computer, which takes them when a prompt names them.
import { makeUuid, type Random } from '../../lib/random';

export interface KeptFile {
  readonly bytes: Uint8Array;
  readonly mime: string;
  readonly name?: string;
}

export const LARGEST_PARCEL = 200_000;

export interface Parcels {
  /** Answers the name under which the computer finds it. */
  leave(computer: string, file: KeptFile): string;
  take(computer: string, id: string): KeptFile | undefined;
}

export function createParcels(random: Random): Parcels {
  const parcels = new Map<string, KeptFile>();
  return {
    leave(computer, file) {
      const id = makeUuid(random);
      parcels.set(`${computer} ${id}`, file);
      return id;
    },
    take: (computer, id) => parcels.get(`${computer} ${id}`),
  };
}
