// The two direct roads that a file takes. They differ in this and in nothing else.
import { codedError, tellUser } from '../../../../lib/coded-error';
import { fieldsOf, isWhole, textOr } from '../../../../lib/json';
import { lastingRead } from '../../../../lib/lasting-read';
import { decodeBase64, encodeBase64 } from '../../../../shared/mobile-net-core/base64';
import { requestContext } from '../connection/model/request-context';
import type { Core } from '../runtime/core';
import type { Ask } from '../runtime/services';

export interface ReadyPart {
  /** Brings it to its place in the upload. */
  send(uploadId: string, onSent: (bytes: number) => void): Promise<void>;
  discard(): Promise<void>;
}

export interface Carrier {
  readonly downBytes: number;
  readonly upBytes: number;
  /** Writes the next part of the computer's file to `offset` of ours. `size` is that of the whole. */
  downloadSlice(id: string, offset: number, uri: string): Promise<{ readonly size: number; readonly written: number }>;
  prepare(uri: string, offset: number, length: number): Promise<ReadyPart>;
}

type Carrying = ReturnType<Core['captureAssetScope']>;

const truncated = () => tellUser('下载分片长度不符', { code: 'asset_truncated' });

/** Null without such a road. */
export function carrierOf(core: Core, ask: Ask<'computer'>, job: Carrying, owner: string): Carrier | null {
  return job.road === 'lan' ? lanCarrier(core, ask, job, owner) : job.road === 'direct' ? channelCarrier(core, ask, job, owner) : null;
}

/** The bytes themselves, past the script. */
function lanCarrier({ calls, deps, read }: Core, ask: Ask<'computer'>, job: Carrying, owner: string): Carrier {
  const { fileTransfers } = deps.platform;
  return {
    downBytes: 4_194_304,
    upBytes: 33_554_432,
    async downloadSlice(id, offset, uri) {
      const asset = await addressAtHome({ read }, ask, job, id, owner);
      if (asset.size === 0) return { size: 0, written: 0 };
      return job.take(await fileTransfers.fetch(asset.url, { uri, offset, length: this.downBytes }, job.signal));
    },
    async prepare(uri, offset, length) {
      const slice = await fileTransfers.cut({ uri, offset, length });
      return {
        discard: slice.discard,
        async send(uploadId, onSent) {
          const { config, token } = requestContext(read());
          const headers = { 'Content-Type': 'application/octet-stream', Authorization: `Bearer ${token}` };
          const url = calls.computer.assetUploadChunkBinaryUrl(config, uploadId, offset);
          const { status } = job.take(await slice.send(url, { headers, signal: job.signal, onSent }));
          if (status < 200 || status > 299) throw tellUser(`分片上传失败(HTTP ${status}),请重试`, { code: 'asset_upload_failed' });
        },
      };
    },
  };
}

/** Under which the computer serves a file to everybody in the home network who knows the address. */
export async function addressAtHome({ read }: Pick<Core, 'read'>, ask: Ask<'computer'>, job: Carrying, id: string, owner: string) {
  const reply = fieldsOf(job.take(await ask.computer.read((calls) => calls.mintAssetUrl(id, owner, job.signal))));
  const home = requestContext(read()).config.lanBaseUrl ?? '';
  const url = new URL(textOr(reply['url'], ''), home);
  if (home === '' || url.host !== new URL(home).host) throw codedError('asset_address_foreign');
  return { url: url.href, size: reply['size'] };
}

/** As text, in pieces that leave room for everything else on the channel. */
function channelCarrier({ deps }: Core, ask: Ask<'computer'>, job: Carrying, owner: string): Carrier {
  const { largeFiles } = deps.platform;
  return {
    downBytes: 262_144,
    upBytes: 32_768,
    async downloadSlice(id, offset, uri) {
      const ended = () => !job.isCurrent();
      const readOnce = () => ask.computer.read((calls) => calls.fetchAssetChunk(id, offset, this.downBytes, owner));
      const { chunkBase64, size, ...reply } = fieldsOf(job.take(await lastingRead(readOnce, ended)));
      const bytes = decodeBase64(textOr(chunkBase64, ''));
      const isAsked = isWhole(size) && reply['offset'] === offset && bytes.length <= this.downBytes && offset + bytes.length <= size;
      if (!isAsked || (bytes.length === 0 && offset < size)) throw truncated();
      await largeFiles.write(uri, offset, bytes);
      return { size, written: bytes.length };
    },
    async prepare(uri, offset, length) {
      const text = encodeBase64(await largeFiles.read(uri, offset, length));
      return {
        discard: () => Promise.resolve(),
        async send(uploadId) {
          job.take(await ask.computer.read((calls) => calls.assetUploadChunk(uploadId, offset, text, job.signal)));
        },
      };
    },
  };
}
