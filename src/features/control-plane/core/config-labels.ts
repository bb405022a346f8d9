// What people read in place of an address or a path.
import { normalizeBaseUrl } from './base-url';

export function getPcHostLabel(pcBaseUrl: string): string {
  try {
    return new URL(normalizeBaseUrl(pcBaseUrl)).hostname;
  } catch {
    return '本地 PC';
  }
}

export function getWorkspaceLabel(workspacePath: string): string {
  return workspacePath.trim().split(/[/\\]/).filter(Boolean).pop() ?? '工作区';
}
