// What a permission is asked for, as the text that its user has to read before deciding.
import { isText } from '../../../lib/json';
import { showUnseen, writeOut } from '../../../lib/show-unseen';
import type { PendingPermission } from '../../features/control-plane/prompts/model/pending-request';

const PREVIEW_LINES = 8;
const PREVIEW_LENGTH = 600;
const END_LINES = 3;
/** Some three lines of a phone. */
const END_LENGTH = 100;

function toJson(value: unknown): string | undefined {
  try {
    return JSON.stringify(value, null, 2);
  } catch {
    return undefined;
  }
}

const toText = (value: unknown) => (isText(value) ? value : toJson(value));
/** Where tools have what they run, first things first. */
const RUNS = ['args', 'command', 'input', 'text'];
/** What the assistant says of the call, and no tool reads. */
const INTENT = 'i';

function textOf(value: unknown): string {
  if (isText(value)) return value.trim();
  return Array.isArray(value) ? value.map(toText).join('\n') : '';
}

type Request = Pick<PendingPermission, 'metadata' | 'patterns'>;

/** Undefined when there is nothing to tell. */
export function formatPermissionDetails({ metadata, patterns }: Request): string | undefined {
  const run = RUNS.find((name) => textOf(metadata[name]) !== '');
  if (run !== undefined) return textOf(metadata[run]);
  if (patterns.length > 0) return patterns.join('\n');
  return Object.keys(metadata).length === 0 ? undefined : toJson(metadata);
}

function saysNothing(value: unknown): boolean {
  if (isText(value)) return value.trim() === '';
  return value === null || value === undefined || (typeof value === 'object' && Object.keys(value).length === 0);
}

/** A harmless text beside a harmful one must not be all that is read; nor a price without its amount. */
function otherDetails({ metadata, patterns }: Request): readonly string[] {
  const run = RUNS.find((name) => textOf(metadata[name]) !== '');
  // All of it stands there already.
  if (run === undefined && patterns.length === 0) return [];
  const others = Object.entries(metadata).filter(([name, value]) => name !== run && name !== INTENT && !saysNothing(value));
  return others.map(([name, value]) => `${name}: ${toText(value) ?? '…'}`);
}

/** Nothing in it is unseen, and no emptiness pushes the rest out of sight. */
export const readable = (text: string): string =>
  showUnseen(text)
    .replace(/\n(?:[^\S\n]*\n){2,}/g, '\n\n')
    .replace(/[^\S\n]{24,}/g, ' ⋯ ')
    .trimEnd();

/** Blanks to the eye, letters to a shell. Behind one of them a "#" begins no comment: what seems to be one runs. */
const LIKE_BLANKS = /[^\S\n\t ]/g;

/** All that has to be read before the request is answered. */
export const permissionText = (request: Request): string =>
  readable([formatPermissionDetails(request) ?? '', ...otherDetails(request)].join('\n')).replace(LIKE_BLANKS, writeOut);

interface DetailsPreview {
  readonly preview: string;
  /** What a long text comes to in the end: the harm would stand there, behind a harmless beginning. */
  readonly end: string;
  readonly truncated: boolean;
}

export function buildDetailsPreview(text: string, endLength = END_LENGTH): DetailsPreview {
  const truncated = text.length > PREVIEW_LENGTH || text.split('\n', PREVIEW_LINES + 1).length > PREVIEW_LINES;
  const end = text.split('\n').slice(-END_LINES).join('\n').slice(-endLength);
  const start = text
    .slice(0, text.length - end.length)
    .split('\n', PREVIEW_LINES - END_LINES)
    .join('\n');
  return { preview: `${start.slice(0, PREVIEW_LENGTH - END_LENGTH).trimEnd()} …`, end, truncated };
}
