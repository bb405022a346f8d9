// How a tool call is named, pictured and shortened.
import { capText } from '../../../../../../lib/cut-text';
import { trimmedOf } from '../../../../../../lib/json';
import { showUnseen } from '../../../../../../lib/show-unseen';
import type { ToolRecord } from '../projection/session-records';
import type { ToolIcon } from './chat-row';

const RESULT_LENGTH = 600;

const ICONS: ReadonlyMap<string, ToolIcon> = new Map<string, ToolIcon>([
  ['read', 'read'],
  ['bash', 'run'],
  ['eval', 'run'],
  ['grep', 'search'],
  ['glob', 'search'],
  ['ast_grep', 'search'],
  ['web_search', 'search'],
  ['write', 'write'],
  ['edit', 'edit'],
  ['ast_edit', 'edit'],
  ['checkpoint', 'checkpoint'],
  ['rewind', 'checkpoint'],
  ['task', 'subagent'],
  ['manage_skill', 'memory'],
]);

export function toolIconKey(tool: string | undefined): ToolIcon {
  return ICONS.get(tool ?? '') ?? (tool?.startsWith('memory_') === true ? 'memory' : 'tool');
}

export function toolDisplayTitle({ title, intent, args, tool }: ToolRecord): string {
  const named = trimmedOf(title) || trimmedOf(intent) || trimmedOf(args?.['i']);
  if (named !== '') return showUnseen(named);
  const name = trimmedOf(tool);
  return name === '' ? '工具调用' : `执行 ${name}`;
}

export function capToolResult(text: string): string {
  return capText(text, RESULT_LENGTH);
}
