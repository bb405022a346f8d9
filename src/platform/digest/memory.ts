import { sha256Hex, sha256HexOfText } from '../../../lib/sha256';
import type { Digest } from './port';

export const memoryDigest: Digest = {
  text: (value) => Promise.resolve(sha256HexOfText(value)),
  bytes: (value) => Promise.resolve(sha256Hex(value)),
};
