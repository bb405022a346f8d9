// A file of medium size over a relay, against the day's allowance.
import { codedError, tellUser } from '../../../../lib/coded-error';
import { fieldsOf, parseJson, type JsonRecord } from '../../../../lib/json';
import { makeId } from '../../../../lib/random';
import { encodeBase64 } from '../../../../shared/mobile-net-core/base64';
import { isStagingRef } from '../prompts/model/file-place';
import type { Core } from '../runtime/core';
import type { Ask } from '../runtime/services';

interface RelayFile {
  readonly name: string;
  readonly mime: string;
  readonly sha256: string;
  readonly bytes: Uint8Array;
}

const PATH = '/agent/mobile/relay-attachment';
const PIECE_BYTES = 262_144;
const PIECE_MS = 7500;

/** Answers what names it in a prompt. */
export async function stageMediumRelayAttachment(
  { calls, deps, captureAssetScope }: Core,
  ask: Ask<'allowance'>,
  { bytes, ...facts }: RelayFile,
  signal: AbortSignal,
  onSent: (bytes: number) => void,
): Promise<string> {
  const job = captureAssetScope();
  const transport = calls.transports.getWebRtcTransport();
  if (job.road !== 'relay' || transport?.isAlive !== true || transport.isDirect) throw tellUser('中继文件通道尚未就绪，草稿已保留');
  const reservationId = makeId(deps.platform.random, 'medium');
  const size = bytes.length;

  return ask.allowance.send(reservationId, size, signal, async (left) => {
    const tell = async (operation: string, input: JsonRecord = {}) => {
      left.throwIfAborted();
      if (!job.isCurrent() || calls.transports.getWebRtcTransport() !== transport) throw codedError('relay_route_changed');
      const bodyText = JSON.stringify({ operation, reservationId, ...input });
      const reply = await transport.request({ method: 'POST', path: PATH, bodyText, signal: left, timeoutMs: PIECE_MS });
      if (reply.status !== 200) throw codedError(`relay_attachment_http_${reply.status}`);
      return fieldsOf(parseJson(reply.bodyText));
    };
    const { received } = await tell('init', { size, ...facts });
    // A part of it is never carried on.
    if (received !== 0 && received !== size) throw codedError('relay_attachment_init_mismatch');
    for (let offset = received; offset < size;) {
      const piece = bytes.subarray(offset, offset + PIECE_BYTES);
      const reply = await tell('chunk', { offset, data: encodeBase64(piece) });
      offset += piece.length;
      if (reply['received'] !== offset) throw codedError('relay_attachment_chunk_mismatch');
      onSent(offset);
    }
    const { stagingRef, actualBytes } = await tell('complete').catch(() => tell('complete'));
    if (!isStagingRef(stagingRef) || actualBytes !== size) throw codedError('relay_attachment_receipt_mismatch');
    return `relay:${stagingRef}`;
  });
}
