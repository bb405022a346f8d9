// Sizes, money and times as the pool's pages show them.
import { entryOf } from '../../../lib/records';
import { deviceCopy } from '../../features/control-plane/core/copy/copy';

export const mib = (bytes: number) => `${(bytes / 1_048_576).toFixed(1)} MiB`;
export const amount = (microYuan: number) => `${microYuan < 0 ? '-' : ''}¥${(Math.abs(microYuan) / 1_000_000).toFixed(6)}`;
export const localTime = (time: number | string) => new Date(time).toLocaleString();

/** What the server calls otherwise is shown as it is. */
export const statusText = (state: string): string => entryOf<string>(deviceCopy().heavy.status, state) ?? state;
