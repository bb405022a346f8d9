// What goes with a prompt: as the composer holds it, and as the engine takes it.

/** Bytes that were staged before, or a small image as a data URL. */
export type PromptAttachment = { readonly stagingRef: string } | { readonly mime: string; readonly url: string };

/** A durable copy of an attachment's bytes on the phone. */
export interface AttachmentLease {
  readonly schema: 1;
  readonly ownerKey: string;
  readonly leaseId: string;
  readonly uri: string;
  readonly size: number;
  readonly sha256: string;
}

export interface ComposerAttachment {
  /** Empty while nothing is staged. */
  readonly stagingId: string;
  readonly name: string;
  readonly mime: string;
  readonly size: number;
  readonly kind: 'image' | 'file' | 'video';
  readonly inlineDataUrl?: string;
  /** The staged copy must be staged again before sending. */
  readonly needsRestage?: boolean;
  /** It already went out with a prompt. */
  readonly submitted?: boolean;
  readonly selectionId?: string;
  readonly shareImportId?: string;
  readonly relayReservationId?: string;
  readonly assetId?: string;
  readonly localRef?: AttachmentLease;
}

/** The fields stand in one order: saved prompts are compared as texts. */
export function toPromptAttachment({ inlineDataUrl, mime, stagingId }: ComposerAttachment): PromptAttachment {
  return inlineDataUrl ? { mime, url: inlineDataUrl } : { stagingRef: stagingId };
}
