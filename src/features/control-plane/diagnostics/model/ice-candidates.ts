// Reads of the candidates of a WebRTC connection what may be told: their kinds, never their addresses.
import {
  CAND_TYPES,
  type AddressFamily,
  type CandidateCounts,
  type CandidateType,
  type LinkProtocol,
} from '../../../../../shared/link-telemetry/link-record';

interface CandidateKind {
  readonly type: CandidateType;
  readonly proto: LinkProtocol;
  readonly family: AddressFamily;
}

const MOST_COUNTED = 64;

/** The candidate lines of a session description, without their "a=". */
export const sdpCandidates = (sdp: string): readonly string[] =>
  sdp
    .split(/\r?\n/)
    .filter((line) => line.startsWith('a=candidate:'))
    .map((line) => line.slice(2));

export function parseCandidate(line: string): CandidateKind {
  const words = line
    .trim()
    .replace(/^a=/, '')
    .replace(/^candidate:/, 'candidate ')
    .split(/\s+/);
  const told = words.includes('typ') ? words[words.indexOf('typ') + 1] : undefined;
  const proto = words[3]?.toLowerCase();
  return {
    type: CAND_TYPES.find((type) => type === told) ?? 'na',
    proto: proto === 'udp' || proto === 'tcp' ? proto : 'na',
    family: familyOf(words[5] ?? ''),
  };
}

function familyOf(address: string): AddressFamily {
  if (address.endsWith('.local')) return 'na';
  if (address.includes(':')) return 'v6';
  return /^(\d{1,3}\.){3}\d{1,3}$/.test(address) ? 'v4' : 'na';
}

/** How many there are of each type; types without one are left out. */
export function countCandidates(lines: readonly string[]): CandidateCounts {
  const counts: { -readonly [Type in keyof CandidateCounts]: number } = {};
  for (const line of lines) {
    const { type } = parseCandidate(line);
    if (type !== 'na') counts[type] = Math.min(MOST_COUNTED, (counts[type] ?? 0) + 1);
  }
  return counts;
}
