// Brings one of the computer's files to the phone's shelf, piece by piece. What was cut off goes on where it ended.
import { codedError, tellUser } from '../../../../lib/coded-error';
import type { Job } from '../../../../lib/job';
import type { LargeFiles } from '../../../platform/large-files/port';
import type { Carrier } from './carrier';
import type { Shelf } from './shelf';

/** What stays free on the phone. */
const FREE_MARGIN_BYTES = 16_777_216;

interface Fetching {
  readonly shelf: Shelf;
  readonly largeFiles: LargeFiles;
  readonly carrier: Pick<Carrier, 'downloadSlice'>;
  readonly job: Job;
  readonly owner: string;
}

export async function fetchFile(id: string, { shelf, largeFiles, carrier, job, owner }: Fetching): Promise<string> {
  const part = shelf.partOf(id);

  const load = async () => {
    let { received, size } = job.take(await shelf.checkpoint(id));
    let hasRoom = false;
    while (received !== size) {
      const piece = await carrier.downloadSlice(id, received, part);
      job.take(undefined);
      if (size >= 0 && piece.size !== size) {
        await shelf.drop(id);
        throw tellUser('下载中资产尺寸变化', { code: 'asset_size_changed' });
      }
      ({ size } = piece);
      // Else nothing would ever end it.
      if (piece.written === 0 ? received < size : received + piece.written > size) throw codedError('asset_truncated');
      received += piece.written;
      if (!hasRoom && (await largeFiles.availableBytes()) < size - received + FREE_MARGIN_BYTES)
        throw tellUser('手机可用空间不足，使用流式打开或释放空间', { code: 'storage_quota' });
      hasRoom = true;
      if (size === 0) await largeFiles.write(part, 0, new Uint8Array());
      await shelf.reach(id, { received, size });
    }
    return (await largeFiles.size(part)) === size && (await largeFiles.hashFile(part)) === id;
  };

  return shelf.hold(id, async () => {
    // Bytes that do not fit their name would never do: once more from the start.
    for (let isLast = false; !(await load()); isLast = true) {
      await shelf.drop(id);
      if (isLast) throw tellUser('资产校验失败，请重试', { code: 'asset_corrupt' });
    }
    job.take(undefined);
    return shelf.publish(id, owner);
  });
}
