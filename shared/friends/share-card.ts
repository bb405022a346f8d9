// Asking for the use of a friend's computer, and the answer: JSON that travels as the text of a letter.
import { firstUnits } from '../../lib/cut-text';
import { isText, listOf, textOr } from '../../lib/json';
import { cardFields } from './card-fields';

/**
 * Each key, with the value 1, marks its kind of card; decoding looks for exactly that.
 */
const SHARE_REQUEST_CARD = 'orvoFriendShareRequest';
const SHARE_RESULT_CARD = 'orvoFriendShareResult';

/**
 * The type below is drawn from this list, so a new name also widens what decoding accepts, though
 * not its limit of 4 entries.
 */
const permissionNames = ['device', 'workspace', 'files', 'workspace-create'] as const;
type SharePermission = (typeof permissionNames)[number];

interface ShareRequestCard {
  readonly kind: 'request';
  readonly id: string;
  readonly permissions: readonly SharePermission[];
  readonly scope: object | null;
  readonly workspaceCreate: boolean;
  readonly reason: string;
}

interface ShareResultCard {
  readonly kind: 'result';
  readonly id: string;
  readonly state: 'approved' | 'denied';
  /** The names of the computers; absent when there are none. */
  readonly devices?: readonly string[];
}

interface NewShareRequest extends Pick<ShareRequestCard, 'id'>, Partial<Omit<ShareRequestCard, 'kind' | 'id'>> {}

/**
 * An empty list is filled like a missing one, because decoding refuses a card without permissions.
 * 'workspace-create' is not among those filled in and has to be asked for by name.
 */
export function encodeShareRequestCard({ id, permissions = [], scope, workspaceCreate, reason = '' }: NewShareRequest): string {
  return JSON.stringify({
    [SHARE_REQUEST_CARD]: 1,
    id,
    permissions: permissions.length > 0 ? permissions : ['device', 'workspace', 'files'],
    scope: scope ?? { mode: 'any' },
    workspaceCreate: workspaceCreate === true,
    reason: firstUnits(reason, 500),
  });
}

export function encodeShareResultCard({ id, state, devices = [] }: Omit<ShareResultCard, 'kind'>): string {
  // At most 16 names are written, and with none the key is left out.
  return JSON.stringify({ [SHARE_RESULT_CARD]: 1, id, state, ...(devices.length > 0 ? { devices: devices.slice(0, 16) } : {}) });
}

/** Null for any text that is no such card. */
export function decodeShareCard(text: string | null | undefined): ShareRequestCard | ShareResultCard | null {
  const card = cardFields(text);
  const { id } = card;
  // Both kinds share this rule: 1 to 128 characters, the first a letter or digit.
  if (!isText(id) || !/^[A-Za-z0-9][\w-]{0,127}$/.test(id)) return null;
  if (card[SHARE_REQUEST_CARD] === 1) {
    const { permissions, scope } = card;
    // One unknown name refuses the whole card rather than being dropped.
    if (!Array.isArray(permissions) || permissions.length < 1 || permissions.length > 4 || !permissions.every(isPermission)) return null;
    // A missing scope becomes null, and workspaceCreate holds only for true itself. The reason may
    // be 2000 units long, more than the 500 written above.
    return {
      kind: 'request',
      id,
      permissions,
      scope: typeof scope === 'object' ? scope : null,
      workspaceCreate: card['workspaceCreate'] === true,
      reason: firstUnits(textOr(card['reason'], ''), 2000),
    };
  }
  // Reached only without the mark of a request, so a card with both marks is read as a request or
  // not at all.
  const { state } = card;
  if (card[SHARE_RESULT_CARD] !== 1 || (state !== 'approved' && state !== 'denied')) return null;
  // Filtered before it is cut, so entries that are no text do not use up the 16 places.
  const devices = listOf(card['devices']).filter(isText).slice(0, 16);
  return { kind: 'result', id, state, ...(devices.length > 0 ? { devices } : {}) };
}

/**
 * Compares with some because includes on this typed list would not take an unknown value. As a
 * type guard it also gives the checked permissions their type.
 */
const isPermission = (value: unknown): value is SharePermission => permissionNames.some((name) => name === value);
