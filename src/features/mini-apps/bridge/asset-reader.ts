// Reads a file of the computer for an app, piece by piece. The computer decides whether this app may read this file, and gives it a
// proof that goes with every question.
import { tellUser } from '../../../../lib/coded-error';
import { fieldsOf, isNumber, isWhole, textOr } from '../../../../lib/json';
import { lastingRead } from '../../../../lib/lasting-read';
import { decodeBase64 } from '../../../../shared/mobile-net-core/base64';
import type { ReadingCalls } from '../../control-plane/clients/computer';
import type { Core } from '../../control-plane/runtime/core';
import type { Ask } from '../../control-plane/runtime/services';
import type { AppComputer } from './app-computer';
import type { CallingApp } from './calling-app';

interface AssetPiece {
  /** Of the whole file. */
  readonly size: number;
  readonly bytes: Uint8Array;
}

type Proof = Awaited<ReturnType<ReadingCalls['appAssetReadUrl']>>;

/** A proof that ends sooner is not used any more. */
const MARGIN_MS = 1000;

export function createAssetReader(
  { computerNow }: Pick<Core, 'computerNow'>,
  ask: Ask<'computer'>,
  { id, working }: CallingApp,
  { road }: AppComputer,
) {
  const proofs = new Map<string, { readonly proof: Proof; readonly until: number }>();

  return async (ref: string, offset: number, length: number): Promise<AssetPiece> => {
    const { isCurrent, take } = working();
    const read = async <Reply>(question: (calls: ReadingCalls) => Promise<Reply>) =>
      take(
        await lastingRead(
          () => ask.computer.read(question),
          () => !isCurrent(),
        ),
      );
    await road();
    let known = proofs.get(ref);
    if (known === undefined || known.until <= computerNow() + MARGIN_MS) {
      const proof = await read((calls) => calls.appAssetReadUrl(id, ref));
      const { expiresAt } = fieldsOf(proof);
      known = { proof, until: isNumber(expiresAt) ? expiresAt : 0 };
      proofs.set(ref, known);
    }
    const { proof } = known;
    const { chunkBase64, size, ...reply } = fieldsOf(await read((calls) => calls.fetchAppAssetChunk(id, ref, offset, length, proof)));
    const bytes = decodeBase64(textOr(chunkBase64, ''));
    const isAsked = isWhole(size) && reply['offset'] === offset && bytes.length === Math.min(length, size - offset);
    if (!isAsked) throw tellUser('下载分片长度不符', { code: 'asset_truncated' });
    return { size, bytes };
  };
}
