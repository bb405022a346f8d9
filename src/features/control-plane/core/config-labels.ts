// What people read in place of an address or a path.
import { readUrl } from '../../../../lib/read-url';
import { originOrNothing } from './base-url';

export const getPcHostLabel = (pcBaseUrl: string): string => readUrl(originOrNothing(pcBaseUrl))?.hostname ?? '本地 PC';

export function getWorkspaceLabel(workspacePath: string): string {
  return workspacePath.trim().split(/[/\\]/).filter(Boolean).pop() ?? '工作区';
}
