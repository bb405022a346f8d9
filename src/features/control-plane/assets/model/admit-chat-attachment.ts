// Which way a file goes to the computer, or why it cannot go. The road decides first, then the size.
import type { RoadForFiles } from '../../connection/model/road-for-files';
import { SMALL_IMAGE_MAX_BYTES, SMALL_IMAGE_MAX_PER_PROMPT } from '../../prompts/model/small-prompt-image';

/** What one day's allowance of the relay is for. */
export const MEDIUM_FILE_MAX_BYTES = 2_097_152;
/** What the paid pool takes. */
export const HEAVY_POOL_SINGLE_MAX_BYTES = 500_000_000;

/**
 * "direct": over a direct road, whatever its size. "small": a small picture, within the prompt or by way of the cloud. "relay": counted
 * against the day's allowance. "pool": paid.
 */
export type Way = 'direct' | 'small' | 'relay' | 'pool';

export type WayRefusal = 'images' | 'size' | 'congested' | Exclude<RoadForFiles, 'lan' | 'direct' | 'relay' | 'tunnel'>;

export interface FileFacts {
  readonly size: number;
  readonly isImage: boolean;
}

interface Now {
  readonly road: RoadForFiles;
  /** That the prompt holds already. */
  readonly smallImageCount: number;
  /** The relay carries less than usual. */
  readonly congested?: boolean;
}

type Choice = { readonly way: Way } | { readonly refused: WayRefusal };

export function admitChatAttachment({ size, isImage }: FileFacts, { road, smallImageCount, congested = false }: Now): Choice {
  if (isImage && smallImageCount >= SMALL_IMAGE_MAX_PER_PROMPT) return { refused: 'images' };
  if (road === 'lan' || road === 'direct') return { way: 'direct' };
  if (road !== 'relay' && road !== 'tunnel') return { refused: road };
  if (size > HEAVY_POOL_SINGLE_MAX_BYTES) return { refused: 'size' };
  const isSmall = size <= SMALL_IMAGE_MAX_BYTES;
  if (size > MEDIUM_FILE_MAX_BYTES || (!isSmall && road === 'tunnel') || (isSmall && !isImage)) return { way: 'pool' };
  if (congested) return { refused: 'congested' };
  return { way: isSmall ? 'small' : 'relay' };
}
