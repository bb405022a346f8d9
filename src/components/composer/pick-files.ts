// What the user takes with the camera, from the library or among the files, on its way into the draft and to the computer.
//
//   picked ──▶ made ready ──▶ all may go ──▶ kept and in the box ──▶ on the computer
//
// Nothing leaves before all of a pick may go. Once a file is in the box it stays there, whatever becomes of its way: the next send
// carries on. A new pick ends the one before.
import { abortError, isAbort, tellUser } from '../../../lib/coded-error';
import type { Random } from '../../../lib/random';
import { deviceCopy } from '../../features/control-plane/core/copy/copy';
import type { Drafts } from '../../features/control-plane/prompts/drafts/create-drafts';
import { DRAFT_BYTE_MAX_BYTES } from '../../features/control-plane/prompts/drafts/model/lease';
import { composerAttachmentKey } from '../../features/control-plane/prompts/model/composer-attachment';
import type { ComposerAttachment } from '../../features/control-plane/prompts/model/prompt-attachment';
import { SMALL_IMAGE_MAX_PER_PROMPT } from '../../features/control-plane/prompts/model/small-prompt-image';
import { agreeToPrice } from '../../features/heavy-pool/read-quote';
import type { PickedFile, Pickers } from '../../platform/pickers/port';
import { jpegName, smallJpeg } from '../../platform/pickers/small-jpeg';
import type { AskToPay } from './ask-to-pay';
import type { FileActions, StageAttachment } from './bring-files';
import { buildVideoNote } from './build-video-note';
import type { createAttaching } from './composer-attachments';
import { scopeOf, type ComposerEditor, type DraftContext } from './composer-editor';
import { attachmentErrorText, imageLimitText } from './composer-errors';
import { attachTexts as texts } from './texts';

export type Source = 'camera' | 'library' | 'document';

const MOST_MEGABYTES = DRAFT_BYTE_MAX_BYTES / 1_048_576;
const IMAGE_JPEG_QUALITY = 0.8;

interface Ready {
  readonly file: PickedFile;
  readonly kind: ComposerAttachment['kind'];
}

/** One pick, from the tap to the last byte. */
interface Pick {
  readonly source: Source;
  readonly original: boolean;
  readonly context: DraftContext;
  /** Fails when it is over. */
  readonly check: () => void;
  readonly signal: AbortSignal;
}

/** Calls `onBack` when the user has chosen. */
type Take = (onBack: () => void) => Promise<readonly PickedFile[]>;

interface PickingDeps {
  readonly pickers: Pickers;
  readonly drafts: Drafts;
  readonly actions: () => FileActions;
  readonly stage: StageAttachment;
  readonly agree: AskToPay;
  /** A file is on its way to the paid pool. */
  readonly openPool: () => void;
  /** Told of the time until the files are in the box. */
  readonly place: <T>(work: Promise<T>) => Promise<T>;
  /** Milliseconds. */
  readonly now: () => number;
  readonly random: Random;
}

export type Picking = ReturnType<typeof createPicking>;

export function createPicking({ store, desk }: ComposerEditor, attaching: ReturnType<typeof createAttaching>, deps: PickingDeps) {
  const { pickers, drafts, actions, stage, agree, openPool, place, now, random } = deps;
  const copy = () => deviceCopy().attachments;
  const imagesInBox = () => store.getState().attachments.filter(({ kind }) => kind === 'image').length;
  const isInBox = (attachment: ComposerAttachment) =>
    store.getState().attachments.some((one) => composerAttachmentKey(one) === composerAttachmentKey(attachment));
  let running: AbortController | undefined;

  const takeFrom = async (source: Source, onBack: () => void): Promise<readonly PickedFile[]> => {
    if (source === 'library') return pickers.library(SMALL_IMAGE_MAX_PER_PROMPT + 1, onBack);
    if (source === 'camera' && imagesInBox() >= SMALL_IMAGE_MAX_PER_PROMPT) throw tellUser(imageLimitText());
    const taken = source === 'camera' ? await pickers.camera(onBack) : await pickers.pickDocumentRef(onBack);
    if (taken === 'refused') throw tellUser(copy().cameraPermission);
    return taken === null ? [] : [taken];
  };

  const jpegOf = async (file: PickedFile, kind: Ready['kind']): Promise<Ready> => {
    const name = jpegName(file.name, `${kind === 'video' ? 'video' : 'photo'}-${now()}`);
    return { file: { ...(await smallJpeg(pickers, file)), name }, kind };
  };
  const checkOriginal = ({ size, mime }: PickedFile) => {
    if (size === 0) throw tellUser(texts.originalUnreadable);
    if (size > DRAFT_BYTE_MAX_BYTES) throw tellUser(texts.originalTooLarge(MOST_MEGABYTES));
    if (!mime.startsWith('image/')) throw tellUser(texts.originalUnknown);
  };
  /** The first picture of a video; nothing when there is none to be had. */
  const frameOf = async (video: PickedFile): Promise<readonly Ready[]> => {
    if (video.size > DRAFT_BYTE_MAX_BYTES) throw tellUser(copy().videoSizeLimit(MOST_MEGABYTES));
    try {
      const frame = await pickers.firstPicture(video, IMAGE_JPEG_QUALITY);
      const ready = await jpegOf({ ...frame, width: 0, height: 0 }, 'video');
      await pickers.discard(frame);
      return [ready];
    } catch (error) {
      desk.props().report(copy().videoThumbnailFailed(attachmentErrorText(error)));
      return [];
    }
  };

  /** The draft names the file only once its own copy is there. */
  const keep = async ({ file, kind }: Ready, { ownerKey, key }: DraftContext, selectionId: string): Promise<ComposerAttachment | null> => {
    const { name, mime, size } = file;
    const localRef = await drafts.retainDraftAttachmentBytes(ownerKey, key, file.uri, size);
    const attachment = { stagingId: '', name, mime, size, kind, selectionId, localRef };
    if (await attaching.attach(attachment)) return attachment;
    await drafts.releaseDraftAttachmentBytes(localRef, key);
    return null;
  };

  /** Nothing while they have to wait. A photo exists nowhere else: it waits in the box for a better moment. */
  const waysOf = (ready: readonly Ready[], source: Source) => {
    try {
      // Beside as many photos as a message holds there is still room for a video's picture.
      const before = imagesInBox();
      return ready.flatMap(({ file, kind }) => actions().admitChatAttachments([{ size: file.size, isImage: kind !== 'file' }], before));
    } catch (error) {
      if (source !== 'camera') throw error;
      return [];
    }
  };

  /** A document goes there once its user has agreed to the price, and stands in no draft. Anything else is refused with the price. */
  const offerToPool = async (file: PickedFile, { source, check, signal }: Pick) => {
    const readQuote = () => actions().readHeavyQuote(file.size, signal);
    const quote = await readQuote();
    check();
    if (source !== 'document') throw tellUser(quote.lines.join('\n'));
    if (!(await agreeToPrice(quote, readQuote, (asked) => agree('upload', asked, signal)))) return;
    check();
    const isFilm = file.mime === 'application/octet-stream' && /\.(mp4|mov|webm)$/i.test(file.name);
    await actions().startPickedHeavyUpload({ ...file, mime: isFilm ? 'video/mp4' : file.mime }, signal);
    check();
    openPool();
  };

  /** As they will travel. */
  const makeReady = async (taken: readonly PickedFile[], { source, original, check, signal }: Pick): Promise<readonly Ready[]> => {
    // Another app was in front: the phone may be looking for its road.
    const road = await actions().roadForFiles(signal);
    check();
    if (source === 'document') {
      if (taken.some(({ size }) => size > DRAFT_BYTE_MAX_BYTES)) throw tellUser(texts.tooLarge(MOST_MEGABYTES));
      return taken.map((file) => ({ file, kind: 'file' }));
    }
    const [video, ...more] = taken.filter(isVideo);
    const pictures = taken.filter((file) => !isVideo(file));
    if (more.length > 0) desk.props().report(copy().extraVideos);
    if (imagesInBox() + pictures.length > SMALL_IMAGE_MAX_PER_PROMPT) throw tellUser(imageLimitText());
    const sendsOriginal = original && road !== 'relay' && road !== 'tunnel';
    const ready: Ready[] = [];
    for (const picture of pictures) {
      check();
      if (sendsOriginal) checkOriginal(picture);
      ready.push(sendsOriginal ? { file: picture, kind: 'image' } : await jpegOf(picture, 'image'));
    }
    check();
    return video === undefined ? ready : [...ready, ...(await frameOf(video))];
  };

  /** Answers what still has to travel. */
  const putInBox = async (ready: readonly Ready[], pick: Pick): Promise<readonly ComposerAttachment[]> => {
    const { source, context, check } = pick;
    const ways = waysOf(ready, source);
    const forPool = source === 'camera' ? undefined : ready.find((_, index) => ways[index] === 'pool');
    if (forPool !== undefined) {
      await offerToPool(forPool.file, pick);
      return [];
    }
    const batchId = `photo-${now()}-${random().toString(36).slice(2)}`;
    const kept: ComposerAttachment[] = [];
    for (const [index, one] of ready.entries()) {
      check();
      const attachment = await keep(one, context, `${batchId}:${index}`);
      if (attachment !== null) kept.push(attachment);
    }
    return kept;
  };

  const bring = async (attachment: ComposerAttachment, { context: { ownerKey, key }, check, signal }: Pick) => {
    check();
    const staged = await stage(attachment, ownerKey, signal).catch((error: unknown) => {
      // Nobody waits any more for what was taken out of the box.
      if (isInBox(attachment)) throw error;
    });
    if (staged !== undefined) await drafts.changeComposerDraft(ownerKey, key, { kind: 'staged', attachment: staged });
  };

  const accept = async (taken: readonly PickedFile[], pick: Pick): Promise<readonly ComposerAttachment[]> => {
    let ready: readonly Ready[] = [];
    try {
      pick.check();
      ready = await makeReady(taken, pick);
      const kept = await putInBox(ready, pick);
      const video = pick.source === 'document' ? undefined : taken.find(isVideo);
      if (video !== undefined) await attaching.addNote(buildVideoNote(video));
      return kept;
    } finally {
      for (const file of new Set([...taken, ...ready.map((one) => one.file)])) await pickers.discard(file).catch(() => undefined);
    }
  };

  const run = async (take: Take, pick: Pick) => {
    const kept: Promise<readonly ComposerAttachment[]> = take(() => {
      void place(kept).catch(() => undefined);
    }).then((taken) => (taken.length === 0 ? [] : place(accept(taken, pick))));
    for (const attachment of await kept) await bring(attachment, pick);
  };

  const begin = async (take: Take, source: Source, original: boolean) => {
    const { context, report } = desk.props();
    if (context === null) return;
    running?.abort();
    const controller = new AbortController();
    const { signal } = controller;
    const scope = scopeOf(context);
    running = controller;
    const check = () => {
      signal.throwIfAborted();
      // Another draft is in front: what was picked was not meant for it.
      if (!desk.isCurrentScope(scope)) throw abortError('draft_attachment_scope_changed');
    };
    try {
      await run(take, { source, original, context, check, signal });
    } catch (error) {
      if (!signal.aborted && !isAbort(error)) report(attachmentErrorText(error));
    }
  };

  return {
    prepare: pickers.prepare,
    /** Ends without a word what is picked and on its way. */
    cancel(): void {
      running?.abort();
    },
    /** `original`: photos go as they are, where nobody is in between. */
    pick: (source: Source, original: boolean): Promise<void> => begin((onBack) => takeFrom(source, onBack), source, original),
    /** A photo that was taken while the system had ended the app behind the camera. */
    recover: (): Promise<void> => begin(pickers.lost, 'camera', false),
  };
}

const isVideo = ({ mime }: PickedFile) => mime.startsWith('video/');
