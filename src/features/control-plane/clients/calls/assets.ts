// Files that the computer keeps. They are read and sent over direct connections only, never through the cloud.
import { fieldsOf, textOr } from '../../../../../lib/json';
import type { AssetReader } from '../../../../../shared/agent-contract/operation-paths';
import { OrvoRequestError } from '../model/request-errors';
import { engineCalls, LONG_CALL_MS, type EngineCaller } from './engine-caller';

/** What lets a mini app read an asset: an address whose query holds the proof. */
interface AssetReadContext {
  readonly url: string;
}

/** A piece takes its time on a slow line, and so does putting all of them together. */
const piece = { timeoutMs: LONG_CALL_MS };

async function readContext(pc: EngineCaller, appId: string, assetId: string, signal?: AbortSignal): Promise<AssetReadContext> {
  const reply = fieldsOf(await pc.direct('pcRuntimeClient.appAssetContext', {}, { appId, assetId, purpose: 'read' }, { signal }));
  const { ok, url, error } = reply;
  if (ok !== true || typeof url !== 'string' || url === '') throw new Error(textOr(error, 'asset_reader_context_unavailable'));
  return { ...reply, url };
}

function readerOf({ url }: AssetReadContext): AssetReader | undefined {
  const { searchParams } = new URL(url, 'http://engine');
  const [appId, proof, exp] = ['readerApp', 'readerProof', 'exp'].map((name) => searchParams.get(name));
  return appId && proof && exp ? { appId, proof, exp } : undefined;
}

export const assetCalls = engineCalls({
  mintAssetUrl: (pc, assetId: string, ownerApp: string, signal?: AbortSignal) =>
    pc.direct('agentApi.getImageAssetUrl', {}, { assetId, ownerApp }, { signal }),
  appAssetContext: (pc, appId: string, stagingRef: string, signal?: AbortSignal) =>
    pc.direct('pcRuntimeClient.appAssetContext', {}, { appId, stagingRef }, { signal }),
  appAssetReadUrl: readContext,
  async fetchAppAssetChunk(pc, appId: string, assetId: string, offset: number, length: number, context?: AssetReadContext) {
    const reader = readerOf(context ?? (await readContext(pc, appId, assetId)));
    return pc.direct('pcRuntimeClient.fetchAssetChunk', { assetId, offset, length, reader }, undefined, piece);
  },
  appAssetPromote: (pc, appId: string, stagingRef: string, grant: string, signal?: AbortSignal) =>
    pc.direct('pcRuntimeClient.appAssetPromote', {}, { appId, stagingRef, grant }, { signal }),
  fetchAssetChunk: (pc, assetId: string, offset: number, length: number, ownerApp?: string) =>
    pc.direct('pcRuntimeClient.fetchAssetChunk', { assetId, offset, length, ownerApp }, undefined, piece),
  assetUploadInit: (pc, name: string, mime: string, size: number, signal?: AbortSignal) =>
    pc.direct('pcRuntimeClient.assetUploadInit', {}, { name, mime, size }, { signal }),
  assetUploadChunk: (pc, uploadId: string, offset: number, chunkBase64: string, signal?: AbortSignal) =>
    pc.direct('pcRuntimeClient.assetUploadChunk', {}, { uploadId, offset, chunkBase64 }, { ...piece, signal }),
  /** Null when the computer does not know the upload. */
  async assetUploadStatus(pc, uploadId: string, signal?: AbortSignal) {
    try {
      return await pc.direct('pcRuntimeClient.assetUploadStatus', { uploadId }, undefined, { signal });
    } catch (error) {
      if (error instanceof OrvoRequestError && error.status === 404) return null;
      throw error;
    }
  },
  assetUploadComplete: (pc, uploadId: string, promote = false, signal?: AbortSignal) =>
    pc.direct('pcRuntimeClient.assetUploadComplete', {}, { uploadId, promote }, { ...piece, signal }),
});
