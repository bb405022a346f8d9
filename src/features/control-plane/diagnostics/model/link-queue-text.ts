// The reports that wait for the link service, and what is remembered with them, as the text that the phone keeps.
import { fieldsOf, listOf, numberOr, parseJson } from '../../../../../lib/json';
import { entryOf } from '../../../../../lib/records';
import { isLinkRecord } from '../../../../../shared/link-telemetry/link-batch';
import type { LinkRecord } from '../../../../../shared/link-telemetry/link-record';
import { digestOwner, isOwnerDigest } from './link-digests';

interface WaitingReport {
  readonly record: LinkRecord;
  /** For whom it was made, as a digest. */
  readonly owner: string;
}

export interface LinkQueueState {
  /** The user's choice. */
  enabled: boolean;
  /** Wall time before which nothing is sent. */
  pausedUntil: number;
  /** The oldest first. */
  waiting: readonly WaitingReport[];
  /** The ids of refused reports, each with the end of its quarantine; the earliest first. */
  readonly poison: Map<string, number>;
  /** How many reports were pushed out by newer ones. */
  dropped: number;
}

/** Reads what is sound in a kept text. Older versions kept the owners themselves: `outdated` says that the text still has them. */
export function readLinkQueue(text: string | null): { readonly state: LinkQueueState; readonly outdated: boolean } {
  const stored = fieldsOf(text === null ? undefined : parseJson(text));
  const owners = fieldsOf(stored['owners']) as Readonly<Record<string, unknown>>;
  const enabled = stored['enabled'] !== false;
  let outdated = false;
  const digestOf = (id: string) => {
    const owner = entryOf(owners, id);
    if (typeof owner !== 'string') return '';
    if (isOwnerDigest(owner)) return owner;
    outdated = true;
    return digestOwner(owner);
  };
  const waiting = (enabled ? listOf(stored['records']) : [])
    .filter(isLinkRecord)
    .map((record) => ({ record, owner: digestOf(record.event_id) }));
  const poison = listOf(stored['poison']).filter(
    (entry): entry is [string, number] => Array.isArray(entry) && typeof entry[0] === 'string' && typeof entry[1] === 'number',
  );
  return {
    state: {
      enabled,
      pausedUntil: numberOr(stored['pausedUntil'], 0),
      waiting,
      poison: new Map(poison),
      dropped: numberOr(stored['dropped'], 0),
    },
    outdated,
  };
}

/** Every change writes the whole queue, so each report is turned into text once. */
const texts = new WeakMap<LinkRecord, string>();

function textOf(record: LinkRecord): string {
  const known = texts.get(record);
  if (known !== undefined) return known;
  const text = JSON.stringify(record);
  texts.set(record, text);
  return text;
}

export function writeLinkQueue({ enabled, pausedUntil, waiting, poison, dropped }: LinkQueueState): string {
  // Added up piece by piece: `join` takes ten times as long for long texts.
  let records = '';
  let owners = '';
  for (const { record, owner } of waiting) {
    const comma = records === '' ? '' : ',';
    records += comma + textOf(record);
    owners += `${comma}"${record.event_id}":"${owner}"`;
  }
  const quarantined = JSON.stringify(Array.from(poison));
  return `{"v":1,"enabled":${enabled},"pausedUntil":${pausedUntil},"records":[${records}],"poison":${quarantined},"owners":{${owners}},"dropped":${dropped}}`;
}
