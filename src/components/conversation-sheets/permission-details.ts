// What a permission is asked for, as the text that its user has to read before deciding.
import { isText } from '../../../lib/json';
import type { PendingPermission } from '../../features/control-plane/prompts/model/pending-request';

const PREVIEW_LINES = 8;
const PREVIEW_LENGTH = 600;

function toJson(value: unknown): string | undefined {
  try {
    return JSON.stringify(value, null, 2);
  } catch {
    return undefined;
  }
}

/** Undefined when there is nothing to tell. */
export function formatPermissionDetails({ metadata, patterns }: Pick<PendingPermission, 'metadata' | 'patterns'>): string | undefined {
  const { args, command, input, text } = metadata;
  const isWritten = (value: unknown): value is string => isText(value) && value.trim() !== '';
  if (isWritten(args)) return args.trim();
  if (Array.isArray(args) && args.length > 0) return args.map((part) => (isText(part) ? part : toJson(part))).join('\n');
  const written = [command, input, text].find(isWritten);
  if (written !== undefined) return written.trim();
  if (patterns.length > 0) return patterns.join('\n');
  return Object.keys(metadata).length === 0 ? undefined : toJson(metadata);
}

interface DetailsPreview {
  readonly preview: string;
  readonly truncated: boolean;
}

export function buildDetailsPreview(text: string): DetailsPreview {
  const start = text.split('\n', PREVIEW_LINES).join('\n').slice(0, PREVIEW_LENGTH);
  const truncated = start.length < text.length;
  return { preview: truncated ? `${start} …` : text, truncated };
}
