// Takes in what the computer sends over a relay: fetched, checked, put on the shelf, confirmed. Offers wait in line.
//
//   offered ──▶ on the shelf, in the journal ──the computer knows──▶ told to the user, out of the journal
//
// What was saved and not confirmed is confirmed on the next relayed channel, and told once.
import { asWritten } from '../../../../lib/as-written';
import { codedError } from '../../../../lib/coded-error';
import { fieldsOf, isText, listOf, parseJson, textOr, type JsonRecord } from '../../../../lib/json';
import { RequestBudget } from '../../../../lib/request-budget';
import { createSerialQueue } from '../../../../lib/serial-queue';
import { loadStateFile, saveStateFile } from '../../../../lib/state-file';
import { unlessLeft } from '../../../../lib/unless-left';
import { decodeBase64 } from '../../../../shared/mobile-net-core/base64';
import type { DataChannelTransport } from '../clients/engine-transports';
import { failureCode } from '../clients/model/failure-code';
import { deviceCopy } from '../core/copy/copy';
import type { Core } from '../runtime/core';
import type { Ask } from '../runtime/services';
import { readOffer, type RelayAttachmentOffer } from './model/relay-offer';

/** "released": the computer has given its allowance back. */
type Delivery = 'received' | 'released' | 'unknown';

interface Entry {
  readonly file: RelayAttachmentOffer;
  readonly owner: string;
  /** The user knows of it. */
  readonly offered: boolean;
}

interface Awaited {
  readonly outcome: Promise<Delivery>;
  readonly until: number;
  /** It may be offered again, and what was saved is confirmed on the next channel. */
  hasFailed: boolean;
  /** Somebody opens it as soon as it is there. */
  isWanted: boolean;
}

const PATH = '/agent/mobile/relay-attachment/download';
const PIECE_BYTES = 65_536;
const ASK_MS = 5000;
const ABORT_MS = 2000;
const FILE_MS = 25_000;
const KNOWN_MS = 60_000;
const SHELF_OWNER = 'relay-attachment';

function readEntry(value: unknown): readonly Entry[] {
  const { file, owner, offered } = fieldsOf(value);
  const known = readOffer(file);
  return known !== null && isText(owner) ? [{ file: known, owner, offered: offered === true }] : [];
}

export function createPushedFiles(core: Core, ask: Ask<'allowance'>) {
  const { calls, clock, cacheOwner, deps } = core;
  const { files, largeFiles, digest, sharing, showDialog } = deps.platform;
  const { shelf } = deps;
  const inTurn = createSerialQueue();
  const journalTurn = createSerialQueue();
  const deliveries = new Map<string, Awaited>();
  const place = `${files.documentDirectory}orvo-relay/`;

  const journal = async (): Promise<readonly Entry[]> => {
    await files.ready();
    return listOf(parseJson(loadStateFile(files, `${place}pending.json`))).flatMap(readEntry);
  };
  const change = (update: (entries: readonly Entry[]) => readonly Entry[]) =>
    journalTurn.run(async () => {
      const entries = update(await journal());
      files.makeDirectory(place);
      saveStateFile(files, `${place}pending.json`, JSON.stringify(entries));
      await files.flushed();
    });
  const isTaken = ({ reservationId }: RelayAttachmentOffer) => deliveries.get(reservationId)?.hasFailed === false;
  const forget = (id: string) => change((entries) => entries.filter(({ file }) => file.reservationId !== id));

  const announce = ({ name, mime, sha256 }: RelayAttachmentOffer, owner: string, title: 'received' | 'pending') => {
    if (cacheOwner() !== owner) return;
    const words = deviceCopy().relayReceipt;
    const open = async () => {
      const uri = cacheOwner() === owner ? await shelf.find(sha256, SHELF_OWNER) : null;
      if (uri !== null) await sharing.share({ name, mimeType: mime, content: uri }, name);
    };
    showDialog({
      title: words[title],
      message: asWritten(name),
      buttons: [
        { text: words.close, style: 'cancel' },
        { text: words.open, style: 'primary', onPress: () => void open().catch(() => undefined) },
      ],
    });
  };

  const markOffered = ({ reservationId }: RelayAttachmentOffer) =>
    change((entries) => entries.map((one) => (one.file.reservationId === reservationId ? { ...one, offered: true } : one)));

  /** Asks over this channel and no other. */
  const over = (transport: DataChannelTransport, reservationId: string) => {
    const isCurrent = () => core.active() && calls.transports.getWebRtcTransport() === transport && transport.isAlive;
    const tell = async (operation: string, input: JsonRecord = {}, signal?: AbortSignal, timeoutMs = ASK_MS) => {
      if (!isCurrent()) throw codedError('relay_route_changed');
      const bodyText = JSON.stringify({ operation, reservationId, ...input });
      const reply = await transport.request({
        method: 'POST',
        path: PATH,
        bodyText,
        timeoutMs,
        ...(signal === undefined ? {} : { signal }),
      });
      if (reply.status !== 200) throw codedError('relay_attachment_download_refused');
      return fieldsOf(parseJson(reply.bodyText));
    };
    const confirm = async ({ sha256, size }: RelayAttachmentOffer) => {
      const { actualBytes } = await tell('receipt', { sha256 });
      if (actualBytes !== size) throw codedError('relay_attachment_invalid_receipt');
    };
    return { tell, confirm };
  };

  const save = async ({ size, sha256 }: RelayAttachmentOffer, { tell }: ReturnType<typeof over>) => {
    const budget = new RequestBudget(clock, FILE_MS);
    const bytes = new Uint8Array(size);
    try {
      for (let offset = 0; offset < size; offset += PIECE_BYTES) {
        const reply = await budget.run(() => tell('read', { offset }, budget.signal));
        const piece = decodeBase64(textOr(reply['data'], ''));
        if (reply['offset'] !== offset || piece.length !== Math.min(PIECE_BYTES, size - offset))
          throw codedError('relay_attachment_invalid_chunk');
        bytes.set(piece, offset);
      }
    } finally {
      budget.dispose();
    }
    if ((await digest.bytes(bytes)) !== sha256) throw codedError('relay_attachment_invalid_digest');
    if ((await shelf.find(sha256, SHELF_OWNER)) !== null) return;
    await shelf.drop(sha256);
    const part = shelf.partOf(sha256);
    for (let at = 0; at < size; at += 1_048_576) await largeFiles.write(part, at, bytes.subarray(at, at + 1_048_576));
    await shelf.publish(sha256, SHELF_OWNER);
  };

  const receivePushedRelayAttachment = async (
    file: RelayAttachmentOffer,
    transport: DataChannelTransport,
    owner: string,
  ): Promise<Delivery> => {
    const { reservationId } = file;
    const channel = over(transport, reservationId);
    const isWanted = () => deliveries.get(reservationId)?.isWanted === true;
    try {
      await save(file, channel);
      await change((entries) => [...entries.filter((one) => one.file.reservationId !== reservationId), { file, owner, offered: false }]);
    } catch {
      const reply = await channel.tell('abort', {}, undefined, ABORT_MS).catch(() => ({}));
      return fieldsOf(reply)['released'] === true ? 'released' : 'unknown';
    }
    try {
      await channel.confirm(file).catch(() => channel.confirm(file));
    } catch {
      await markOffered(file);
      if (!isWanted()) announce(file, owner, 'pending');
      return 'unknown';
    }
    await forget(reservationId);
    if (!isWanted()) announce(file, owner, 'received');
    return 'received';
  };

  const recoverPendingRelayAttachments = async (transport: DataChannelTransport, owner: string) => {
    for (const { file, offered, owner: whose } of await journal()) {
      if (whose !== owner || isTaken(file)) continue;
      try {
        if ((await shelf.probe(file.sha256)) !== null) {
          await over(transport, file.reservationId).confirm(file);
          if (!offered) announce(file, owner, 'received');
        }
        await forget(file.reservationId);
      } catch (error) {
        // The next channel asks again. A computer that has forgotten it never confirms it, and the file is here.
        if (offered || failureCode(error) !== 'relay_attachment_download_refused') continue;
        await markOffered(file);
        announce(file, owner, 'pending');
      }
    }
  };

  let greeted: DataChannelTransport | null = null;
  /** Listens on each new relayed channel, and confirms there what is still open. */
  const greet = () => {
    const transport = calls.transports.getWebRtcTransport();
    const owner = cacheOwner();
    if (transport === greeted || (transport !== null && owner === null)) return;
    if (greeted !== null) greeted.onRelayAttachmentOffer = null;
    greeted = transport;
    if (transport === null || transport.isDirect || owner === null) return;
    transport.onRelayAttachmentOffer = (offer) => {
      const file = readOffer(offer);
      if (file === null || isTaken(file) || cacheOwner() !== owner) return;
      const now = clock.wall();
      for (const [id, { until }] of deliveries) if (until <= now) deliveries.delete(id);
      const outcome = inTurn.run(() => receivePushedRelayAttachment(file, transport, owner)).catch((): Delivery => 'unknown');
      const delivery: Awaited = { outcome, until: now + KNOWN_MS, hasFailed: false, isWanted: false };
      deliveries.set(file.reservationId, delivery);
      void outcome.then((end) => {
        delivery.hasFailed = end !== 'received';
        return ask.allowance.refreshRelayQuota();
      });
    };
    inTurn.run(() => recoverPendingRelayAttachments(transport, owner)).catch(() => undefined);
  };
  core.subscribe(greet);

  return {
    /** How the delivery of a file ends that its user waits for. */
    async waitForRelayDelivery(reservationId: string, signal: AbortSignal): Promise<Delivery> {
      const delivery = deliveries.get(reservationId);
      if (delivery === undefined) return 'unknown';
      delivery.isWanted = true;
      try {
        return await unlessLeft(delivery.outcome, signal);
      } finally {
        // Whoever has left is told of it like of any other.
        if (signal.aborted) delivery.isWanted = false;
      }
    },
  };
}
