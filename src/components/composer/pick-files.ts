// What the user takes with the camera, from the library or among the files, on its way into the draft and to the computer.
//
//   picked ──▶ made ready ──▶ all may go ──▶ kept and in the box ──▶ on the computer
//
// Nothing leaves before all of a pick may go. Once a file is in the box it stays there, whatever becomes of its way: the next send
// carries on. A new pick ends the one before. The box is that of the draft in which the pick began, also when its user has gone on.
import { isAbort, tellUser } from '../../../lib/coded-error';
import type { Random } from '../../../lib/random';
import { deviceCopy } from '../../features/control-plane/core/copy/copy';
import { failureText } from '../../features/control-plane/core/failure-text';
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
import type { ComposerEditor, DraftContext } from './composer-editor';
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
  /** Fails when the next pick has begun. */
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
  /** Milliseconds. */
  readonly now: () => number;
  readonly random: Random;
}

export type Picking = ReturnType<typeof createPicking>;

export function createPicking({ store, desk }: ComposerEditor, attaching: ReturnType<typeof createAttaching>, deps: PickingDeps) {
  const { pickers, drafts, actions, stage, agree, openPool, now, random } = deps;
  const copy = () => deviceCopy().attachments;
  const report = (text: string) => {
    desk.props().report(text);
  };
  const imagesAmong = (attachments: readonly ComposerAttachment[]) => attachments.filter(({ kind }) => kind === 'image').length;
  let running: AbortController | undefined;

  const takeFrom = async (source: Source, onBack: () => void): Promise<readonly PickedFile[]> => {
    if (source === 'library') return pickers.library(SMALL_IMAGE_MAX_PER_PROMPT + 1, onBack);
    if (source === 'camera' && imagesAmong(store.getState().attachments) >= SMALL_IMAGE_MAX_PER_PROMPT) throw tellUser(imageLimitText());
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
      report(copy().videoThumbnailFailed(attachmentErrorText(error)));
      return [];
    }
  };

  /** The draft names the file only once its own copy is there. */
  const keep = async ({ file, kind }: Ready, draft: DraftContext, selectionId: string): Promise<ComposerAttachment | null> => {
    const { name, mime, size } = file;
    const localRef = await drafts.retainDraftAttachmentBytes(draft.ownerKey, draft.key, file.uri, size);
    const attachment = { stagingId: '', name, mime, size, kind, selectionId, localRef };
    if (await attaching.attach(attachment, draft)) return attachment;
    await drafts.releaseDraftAttachmentBytes(localRef, draft.key);
    return null;
  };

  /** Nothing while they have to wait. A photo exists nowhere else: it waits in the box for a better moment. */
  const waysOf = async (ready: readonly Ready[], { source, context }: Pick) => {
    // Beside as many photos as a message holds there is still room for a video's picture.
    const before = imagesAmong(await attaching.inBox(context));
    try {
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
  const makeReady = async (taken: readonly PickedFile[], { source, original, context, check, signal }: Pick): Promise<readonly Ready[]> => {
    // Another app was in front: the phone may be looking for its road.
    const road = await actions().roadForFiles(signal);
    check();
    if (source === 'document') {
      if (taken.some(({ size }) => size > DRAFT_BYTE_MAX_BYTES)) throw tellUser(texts.tooLarge(MOST_MEGABYTES));
      return taken.map((file) => ({ file, kind: 'file' }));
    }
    const [video, ...more] = taken.filter(isVideo);
    const pictures = taken.filter((file) => !isVideo(file));
    if (more.length > 0) report(copy().extraVideos);
    if (imagesAmong(await attaching.inBox(context)) + pictures.length > SMALL_IMAGE_MAX_PER_PROMPT) throw tellUser(imageLimitText());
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
    const ways = await waysOf(ready, pick);
    const forPool = source === 'camera' ? undefined : ready.find((_, index) => ways[index] === 'pool');
    if (forPool !== undefined) {
      await offerToPool(forPool.file, pick).catch((error: unknown) => {
        throw isAbort(error) ? error : tellUser(failureText(error, deviceCopy().heavy.unavailable), { cause: error });
      });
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

  const bring = async (attachment: ComposerAttachment, { context, check, signal }: Pick) => {
    check();
    await stage(attachment, context, signal).catch(async (error: unknown) => {
      // Nobody waits any more for what was taken out of the box.
      const name = composerAttachmentKey(attachment);
      if ((await attaching.inBox(context)).some((one) => composerAttachmentKey(one) === name)) throw error;
    });
  };

  const accept = async (taken: readonly PickedFile[], pick: Pick): Promise<readonly ComposerAttachment[]> => {
    let ready: readonly Ready[] = [];
    try {
      pick.check();
      ready = await makeReady(taken, pick);
      const kept = await putInBox(ready, pick);
      const video = pick.source === 'document' ? undefined : taken.find(isVideo);
      if (video !== undefined) await attaching.addNote(buildVideoNote(video), pick.context);
      return kept;
    } finally {
      for (const file of new Set([...taken, ...ready.map((one) => one.file)])) await pickers.discard(file).catch(() => undefined);
    }
  };

  const run = async (take: Take, pick: Pick) => {
    const place = <T>(work: Promise<T>) => drafts.arrivals.expect(pick.context, 'files', work);
    const kept: Promise<readonly ComposerAttachment[]> = take(() => {
      void place(kept).catch(() => undefined);
    }).then((taken) => (taken.length === 0 ? [] : place(accept(taken, pick))));
    for (const attachment of await kept) await bring(attachment, pick);
  };

  const begin = async (take: Take, source: Source, original: boolean) => {
    const { context } = desk.props();
    if (context === null) return;
    running?.abort();
    const controller = new AbortController();
    const { signal } = controller;
    running = controller;
    const check = () => {
      signal.throwIfAborted();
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
