// Files that lie in the paid pool for this phone: films that a computer has made, and files of older sessions.
//
// What is read costs money, so every piece stays on the shelf and only what is missing is asked for. A piece is there before its
// read counts as confirmed: whenever the app ends, the next try is the same read.
import { wait } from '../../../lib/clock';
import { tellUser } from '../../../lib/coded-error';
import { joinBytes } from '../../../lib/join-bytes';
import { textOr } from '../../../lib/json';
import { RequestBudget } from '../../../lib/request-budget';
import { sha256HexOfText } from '../../../lib/sha256';
import { createSingleFlight } from '../../../lib/single-flight';
import { type HeavyTransfer, POOL } from '../../../shared/heavy-pool/transfer';
import { decodeBase64 } from '../../../shared/mobile-net-core/base64';
import type { Served } from '../../platform/sites/port';
import { deviceCopy } from '../control-plane/core/copy/copy';
import type { Core } from '../control-plane/runtime/core';
import { type HeavyAccess } from './access';
import { signedAddress } from './model/signed-address';

const PIECE_BYTES = 1_048_576;
const PROOF_BYTES = 16;
const NONCE_BYTES = 12;
const READ_MS = 60_000;
const MORE_TRIES = 3;
const AGAIN_MS = 1000;
const SHELF_OWNER = 'heavy-pool';

const pieceName = ({ sha256 }: HeavyTransfer, index: number) => sha256HexOfText(`${sha256}:${index}`);

export function createReadBack({ clock, deps }: Pick<Core, 'clock' | 'deps'>) {
  const { shelf, heavyRequests, platform } = deps;
  const { cipher, http, largeFiles } = platform;
  const flights = createSingleFlight<string>();
  /** Nobody else writes it meanwhile, another page of the app neither. */
  const once = (name: string, work: () => Promise<string>) =>
    flights.join(name, () => heavyRequests.takeTurn(`orvo.mobile.heavy-file.${name}`, work));

  /** Asks the pool for one part, which is charged once however often that is tried. */
  const buy = async (access: HeavyAccess, { id, size }: HeavyTransfer, offset: number, length: number, readId: string) => {
    const words = deviceCopy().heavy;
    const question = { method: 'POST', headers: { 'X-Orvo-Heavy-Reader': 'mobile' } };
    const path = `${POOL}/${id}/read`;
    const signed = await access.fetchApi(`${path}/sign`, { ...question, input: { offset, length, readId } });
    const address = signedAddress(signed['url'], access.base, path);
    if (address === null || signed['receiptRequired'] !== true) throw tellUser(words.invalidResult);
    const budget = new RequestBudget(clock, READ_MS);
    let sealed: Uint8Array;
    try {
      sealed = await budget.run(async () => {
        const range = `${offset}-${offset + length - 1}`;
        const headers = { Range: `bytes=${range}` };
        const reply = await http.request({ url: address.url, method: 'GET', headers, refuseRedirects: true, signal: budget.signal });
        if (reply.status !== 206 || reply.headers['content-range'] !== `bytes ${range}/${size}`) throw tellUser(words.invalidResult);
        return reply.bytes();
      });
    } finally {
      budget.dispose();
    }
    if (sealed.length !== length + PROOF_BYTES) throw tellUser(words.partialDownload);
    const receipt = await access.fetchApi(`${path}/receipt`, { ...question, input: { readId, token: address.token } });
    const key = decodeBase64(textOr(receipt['key'], ''));
    const bytes = await cipher.open(sealed, key.subarray(NONCE_BYTES), key.subarray(0, NONCE_BYTES)).catch((cause: unknown) => {
      throw tellUser(words.invalidResult, { cause });
    });
    access.check();
    return bytes;
  };

  /** A player gives up at the first failure, and a phone on its way loses a request now and then. */
  const buyPatiently = async (...read: Parameters<typeof buy>) => {
    for (let left = MORE_TRIES; ; left--) {
      try {
        return await buy(...read);
      } catch (error) {
        if (!(error instanceof TypeError) || left === 0) throw error;
        await wait(clock, AGAIN_MS);
      }
    }
  };

  /** Where a piece lies on the phone. */
  const piece = async (access: HeavyAccess, transfer: HeavyTransfer, index: number): Promise<string> => {
    const name = pieceName(transfer, index);
    const offset = index * PIECE_BYTES;
    const length = Math.min(PIECE_BYTES, transfer.size - offset);
    const fetched = async (readId: string) => {
      const bytes = await buyPatiently(access, transfer, offset, length, readId);
      await shelf.drop(name);
      await largeFiles.write(shelf.partOf(name), 0, bytes);
      return shelf.publish(name, SHELF_OWNER);
    };
    return (
      (await shelf.find(name, SHELF_OWNER)) ??
      once(name, async () => {
        const here = await shelf.adopt(name, length, SHELF_OWNER);
        if (here !== null) return here;
        const { owner, base, deviceId } = access;
        const place = [owner, base, deviceId, transfer.id, transfer.sha256, offset, length];
        const { id, settle } = await heavyRequests.acquireHeavyIntent('read', place);
        const uri = await fetched(id);
        await settle().catch(() => undefined);
        return uri;
      })
    );
  };

  const count = ({ size }: HeavyTransfer) => Math.ceil(size / PIECE_BYTES);
  const names = (transfer: HeavyTransfer) => Array.from({ length: count(transfer) }, (_, index) => pieceName(transfer, index));

  /** Puts the pieces together: from then on it is a file like any other. */
  const whole = (access: HeavyAccess, transfer: HeavyTransfer): Promise<string> =>
    once(transfer.sha256, async () => {
      const { sha256, size } = transfer;
      const here = (await shelf.find(sha256, SHELF_OWNER)) ?? (await shelf.adopt(sha256, size, SHELF_OWNER));
      if (here !== null) return here;
      const part = shelf.partOf(sha256);
      await shelf.drop(sha256);
      for (let index = 0; index < count(transfer); index++)
        await largeFiles.write(part, index * PIECE_BYTES, await largeFiles.read(await piece(access, transfer, index), 0, PIECE_BYTES));
      const isSound = (await largeFiles.hashFile(part)) === sha256;
      const uri = isSound ? await shelf.publish(sha256, SHELF_OWNER) : '';
      if (!isSound) await shelf.drop(sha256);
      await shelf.remove(names(transfer));
      if (!isSound) throw tellUser(deviceCopy().heavy.partialDownload);
      return uri;
    });

  return {
    whole,
    /** For a player, which asks for what it shows. */
    served: (access: HeavyAccess, transfer: HeavyTransfer): Served => ({
      size: transfer.size,
      mime: transfer.mime,
      async bytes(offset, length) {
        access.check();
        const file = (await shelf.probe(transfer.sha256)) === null ? null : await shelf.find(transfer.sha256, SHELF_OWNER);
        if (file !== null) return largeFiles.read(file, offset, length);
        const pieces: Uint8Array[] = [];
        for (let at = offset; at < offset + length;) {
          const index = Math.floor(at / PIECE_BYTES);
          const from = at - index * PIECE_BYTES;
          const most = Math.min(PIECE_BYTES - from, offset + length - at);
          const bytes = await largeFiles.read(await piece(access, transfer, index), from, most);
          if (bytes.length === 0) throw tellUser(deviceCopy().heavy.partialDownload);
          pieces.push(bytes);
          at += bytes.length;
        }
        return joinBytes(pieces);
      },
    }),
    /** Nobody plays it any more. What is all here is checked and needs no room twice. */
    async tidy(access: HeavyAccess, transfer: HeavyTransfer): Promise<void> {
      for (const name of names(transfer)) if ((await shelf.probe(name)) === null) return;
      await whole(access, transfer);
    },
  };
}
