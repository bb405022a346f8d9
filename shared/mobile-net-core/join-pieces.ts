import { joinBytes } from '../../lib/join-bytes';

/** One array of all pieces by their number, from 0 on. */
export const joinPieces = (pieces: ReadonlyMap<number, Uint8Array>): Uint8Array =>
  joinBytes(Array.from({ length: pieces.size }, (_, seq) => pieces.get(seq) ?? new Uint8Array()));
