// Sizes, money and times as the pool's pages show them.
import { deviceCopy } from '../../features/control-plane/core/copy/copy';

export const mib = (bytes: number) => `${(bytes / 1_048_576).toFixed(1)} MiB`;
export const amount = (microYuan: number) => `${microYuan < 0 ? '-' : ''}¥${(Math.abs(microYuan) / 1_000_000).toFixed(6)}`;
export const localTime = (time: number | string) => new Date(time).toLocaleString();

/** What the server calls otherwise is shown as it is. */
export function statusText(state: string): string {
  const words: Readonly<Record<string, string>> = deviceCopy().heavy.status;
  return Object.hasOwn(words, state) ? (words[state] ?? state) : state;
}
