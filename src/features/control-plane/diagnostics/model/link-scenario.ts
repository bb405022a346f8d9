// The label that a tester gives to what the phone reports. It must not tell who the tester is, nor where.
import { listOf, parseJson } from '../../../../../lib/json';
import { containsIpShape } from '../../../../../shared/link-telemetry/record-checks';

const LONGEST = 32;
/** Shorter pieces of an identity are found in any text. */
const SHORTEST_PIECE = 3;

const looksLikePlace = /(^|\s)[\\/]|[a-z]:[\\/]|@/i;

/** As it is reported; nothing when the text holds a path or an address, or nothing that may stand in a label. */
export function normalizeLinkScenario(text: string): string | undefined {
  if (containsIpShape(text) || looksLikePlace.test(text)) return undefined;
  const label = text
    .trim()
    .toLowerCase()
    .replace(/[^a-z0-9_-]/g, '')
    .slice(0, LONGEST);
  return label || undefined;
}

/** Whether a label gives away the account that `owner` names. */
export function hasInOwner(text: string, owner: string): boolean {
  if (owner === '') return false;
  const label = text.trim().toLowerCase();
  const identity = identityOf(owner).trim().toLowerCase();
  if (label === identity || (label.length >= SHORTEST_PIECE && identity.includes(label))) return true;
  return identity.length >= SHORTEST_PIECE && hasWord(label, identity);
}

function identityOf(owner: string): string {
  const parts = listOf(parseJson(owner));
  const identity = parts[parts[0] === 'orvo.mobile.owner.v1' ? 2 : 0];
  return typeof identity === 'string' || typeof identity === 'number' ? String(identity) : owner;
}

function hasWord(text: string, word: string): boolean {
  const isPartOfWord = (character = '') => /[a-z0-9]/.test(character);
  for (let at = text.indexOf(word); at >= 0; at = text.indexOf(word, at + 1))
    if (!isPartOfWord(text[at - 1]) && !isPartOfWord(text[at + word.length])) return true;
  return false;
}
