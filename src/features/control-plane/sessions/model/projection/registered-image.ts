// Images that the engine holds as assets, and which of them a tool call showed to the model.
import { isRecord, isText, orMissing } from '../../../../../../lib/json';
import { isSha256 } from '../../../../../../lib/sha256';
import type { RegisteredImage, ToolRecord } from './session-records';

const isTextOrNone = orMissing(isText);

export function isRegisteredImage(value: unknown): value is RegisteredImage {
  if (!isRecord(value)) return false;
  const { mime, path, name, size, sha256, assetId, url, sourcePath, viewEvidence } = value;
  return (
    isText(mime) &&
    mime.startsWith('image/') &&
    isText(path) &&
    path !== '' &&
    isText(name) &&
    typeof size === 'number' &&
    size >= 0 &&
    isSha256(sha256) &&
    assetId === sha256 &&
    isText(url) &&
    isTextOrNone(sourcePath) &&
    isTextOrNone(viewEvidence)
  );
}

/** Hardly any call has images, and a session has many calls. */
const NONE: readonly RegisteredImage[] = [];

export function registeredImages(value: unknown): readonly RegisteredImage[] {
  return Array.isArray(value) && value.length > 0 ? value.filter(isRegisteredImage) : NONE;
}

export function viewedToolImages(call: ToolRecord | undefined): readonly RegisteredImage[] {
  if (call?.status !== 'success') return [];
  const images = registeredImages(call.images);
  if (images.length === 0) return images;
  return images.filter(({ viewEvidence }) => viewEvidence === 'image-content' || viewEvidence === 'inspect');
}

/** The first image of each content. */
export function uniqueImageContent(images: readonly RegisteredImage[]): readonly RegisteredImage[] {
  if (images.length < 2) return images;
  const seen = new Set<string>();
  return images.filter(({ sha256 }) => !seen.has(sha256) && seen.add(sha256));
}
