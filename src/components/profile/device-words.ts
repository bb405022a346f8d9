// What a computer is called in lists: its system and how it stands.
import type { Computer } from '../../features/control-plane/account/model/computer';
import { formatAge } from '../account/account-words';
import { deviceTexts as texts } from './texts';

export function getPlatformLabel(platform: string): string {
  const name = platform
    .trim()
    .toLowerCase()
    .replace(/[_\s]+/g, '-');
  if (name === '' || name === 'unknown') return texts.unknownPlatform;
  if (/darwin|macos|mac-os/.test(name)) return 'macOS';
  if (name.includes('windows') || name === 'win32') return 'Windows';
  return name.includes('linux') ? 'Linux' : platform;
}

interface ComputerStanding {
  /** The phone hears from this computer at once. */
  readonly inStep: boolean;
  readonly switching: boolean;
  readonly now: number;
}

export function statusLabel(
  { status, lastSeenAt }: Pick<Computer, 'status' | 'lastSeenAt'>,
  { inStep, switching, now }: ComputerStanding,
): { readonly text: string; readonly online: boolean } {
  if (switching) return { text: texts.connecting, online: true };
  if (inStep) return { text: texts.inStep, online: true };
  if (status === 'offline') return { text: texts.lastSeen(formatAge(lastSeenAt, now)), online: false };
  return { text: status === 'running' ? texts.running : texts.online, online: true };
}
