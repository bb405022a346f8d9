// The paid storage at the cloud server: what it costs, what goes there, and what lies there for this phone. It needs no road to the
// computer, so it ends with the account, the login and the computer only.
import { codedError, tellUser } from '../../../lib/coded-error';
import { listOf } from '../../../lib/json';
import { type HeavyTransfer, heavyTransferId, isResult, readTransfer, POOL } from '../../../shared/heavy-pool/transfer';
import type { Served } from '../../platform/sites/port';
import { deviceCopy } from '../control-plane/core/copy/copy';
import type { Core } from '../control-plane/runtime/core';
import { captureHeavyAccess, type HeavyAccess } from './access';
import { continueHeavyAttachment, type HeavyAttachment } from './continue-attachment';
import type { HeavyQuoteView } from './model/quote';
import { type HeavyStatement, isAmount, readStatement } from './model/statement';
import type { PickedUpload } from './order-upload';
import { createReadBack } from './read-back';
import { agreeToPrice, readHeavyQuote } from './read-quote';
import { createUploadJobs, type UploadState } from './upload-jobs';

export interface HeavyRow extends HeavyTransfer {
  /** Only of what this phone uploads. */
  readonly upload: UploadState | null;
}

interface HeavyList {
  readonly rows: readonly HeavyRow[];
  readonly spaceRemainingBytes: number;
}

interface Playing {
  /** A site with one page, which plays the film. */
  readonly origin: string;
  close(): void;
}

const PLAYER = new TextEncoder().encode(
  '<!doctype html><meta charset="utf-8"><meta name="viewport" content="width=device-width">' +
    '<style>html,body{margin:0;height:100%;background:#000}video{display:block;width:100%;height:100%}</style>' +
    '<video src="film" controls autoplay playsinline></video>',
);

export function createPool(core: Core) {
  const { sites, fileTransfers, sharing } = core.deps.platform;
  const uploads = createUploadJobs(core);
  const readBack = createReadBack(core);
  const words = () => deviceCopy().heavy;

  /** What lies there ready to be read; anything else is "not ready". */
  const find = async (access: HeavyAccess, id: string, isWanted: (transfer: HeavyTransfer) => boolean) => {
    if (!heavyTransferId(id)) throw tellUser(words().invalidResult);
    const transfer = readTransfer((await access.fetchApi(`${POOL}/${id}`))['transfer']);
    if (transfer?.id !== id || transfer.deviceId !== access.deviceId || transfer.size === 0 || !isWanted(transfer))
      throw tellUser(words().waitPlayback);
    return transfer;
  };
  /** Everything that lies there for this computer. */
  const readList = async (access: HeavyAccess, signal?: AbortSignal) => {
    const { transfers, spaceRemainingBytes } = await access.fetchApi(`${POOL}?deviceId=${encodeURIComponent(access.deviceId)}`, { signal });
    if (!Array.isArray(transfers) || !isAmount(spaceRemainingBytes)) throw tellUser(words().badSpace);
    const own = listOf(transfers).flatMap((one) => readTransfer(one) ?? []);
    return { own: own.filter(({ deviceId }) => deviceId === access.deviceId), spaceRemainingBytes };
  };
  const quote = (bytes: number, signal?: AbortSignal): Promise<HeavyQuoteView> => readHeavyQuote(captureHeavyAccess(core), bytes, signal);

  return {
    quote,
    agreeToPrice,
    /** Whether a file that this phone has sent lies there still. */
    async holds(sha256: string, signal?: AbortSignal): Promise<boolean> {
      const { own } = await readList(captureHeavyAccess(core), signal);
      return own.some((one) => one.sha256 === sha256 && one.state === 'complete' && one.parentId === undefined && !one.historyDownload);
    },
    /** Brings a draft's file to the computer. */
    continueAttachment: (attachment: HeavyAttachment): Promise<string> =>
      continueHeavyAttachment(captureHeavyAccess(core), fileTransfers, attachment),
    /** A file that the computer has left here for the phone, by its content's name. Answers where it lies on the phone. */
    async historyFile(id: string, sha256: string): Promise<string> {
      const access = captureHeavyAccess(core);
      const isWanted = (transfer: HeavyTransfer) => transfer.historyDownload && transfer.state === 'complete' && transfer.sha256 === sha256;
      return readBack.whole(access, await find(access, id, isWanted));
    },

    /** A film that the computer has made, for whoever shows it. */
    async film(id: string): Promise<Served> {
      const access = captureHeavyAccess(core);
      return readBack.served(access, await find(access, id, isResult));
    },
    /** The whole of it, on the phone. */
    async filmFile(id: string): Promise<string> {
      const access = captureHeavyAccess(core);
      return readBack.whole(access, await find(access, id, isResult));
    },

    actions: {
      readHeavyQuote: quote,

      /** Answers when the order stands; the file goes on its way by itself. What is made of a video belongs to a session. */
      startPickedHeavyUpload(file: PickedUpload, signal?: AbortSignal): Promise<string> {
        const isVideo = file.mime.startsWith('video/');
        const sessionId = isVideo ? (core.read().activeSessionId ?? '__heavy_pending__') : undefined;
        return uploads.start(captureHeavyAccess(core), file, sessionId, signal);
      },

      async listHeavyUploads(signal?: AbortSignal): Promise<HeavyList> {
        const access = captureHeavyAccess(core);
        const { own, spaceRemainingBytes } = await readList(access, signal);
        const rows = await Promise.all(own.map(async (transfer) => ({ ...transfer, upload: await uploads.state(transfer.id) })));
        access.check();
        return { rows, spaceRemainingBytes };
      },

      /** "resume" carries on with whatever was begun, a cancellation, too. */
      async controlHeavyUpload({ id }: Pick<HeavyRow, 'id'>, action: 'resume' | 'delete'): Promise<void> {
        const access = captureHeavyAccess(core);
        if (action === 'resume') await uploads.resume(access, id);
        else await uploads.cancel(access, id);
      },

      async openHeavyPlayback(id: string): Promise<Playing> {
        const access = captureHeavyAccess(core);
        const film = await find(access, id, isResult);
        const files = new Map([
          [
            '/',
            {
              size: PLAYER.length,
              mime: 'text/html',
              bytes: (from: number, length: number) => Promise.resolve(PLAYER.subarray(from, from + length)),
            },
          ],
          ['/film', readBack.served(access, film)],
        ]);
        const { origin, close } = await sites.open((path) => Promise.resolve(files.get(path) ?? null));
        return {
          origin,
          close() {
            close();
            readBack.tidy(access, film).catch(() => undefined);
          },
        };
      },
      async shareHeavyPlayback(id: string): Promise<void> {
        const access = captureHeavyAccess(core);
        const film = await find(access, id, isResult);
        const uri = await readBack.whole(access, film);
        access.check();
        await sharing.share({ name: film.name, mimeType: film.mime, content: uri }, words().share);
      },

      async readHeavyStatement(before?: string, signal?: AbortSignal): Promise<HeavyStatement> {
        const query = before === undefined ? '' : `?before=${encodeURIComponent(before)}`;
        const statement = readStatement(await captureHeavyAccess(core).fetchApi(`${POOL}/statement${query}`, { signal }));
        if (statement === null) throw codedError('invalid_response');
        return statement;
      },
    },
  };
}
