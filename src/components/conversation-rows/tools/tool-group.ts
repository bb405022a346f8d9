// What the headline of a run of tool calls and thoughts says.
import type { ToolGroupStyle } from '../../../features/control-plane/catalog/model/tool-group-style';
import type { FileChange } from '../../../features/control-plane/sessions/model/projection/session-records';
import type { ToolGroupItem, ToolIcon } from '../../../features/control-plane/sessions/model/rows/chat-row';
import { rowTexts as texts } from '../texts';

type Items = readonly ToolGroupItem[];

const isThought = ({ tool, icon }: ToolGroupItem) => tool === undefined && icon === 'think';

export const groupHeaderTools = (items: Items): Items => items.filter((item) => !isThought(item));

function groupFallbackLabel(items: Items): string {
  const thoughts = items.filter(isThought);
  if (items.length === 1 && thoughts.length === 1) return texts.thought;
  return thoughts.some(({ status }) => status === 'running') ? texts.thinking : texts.activities;
}

export function groupCountLabel(items: Items): string {
  const { length } = groupHeaderTools(items);
  return length > 0 ? texts.toolCalls(length) : groupFallbackLabel(items);
}

/** The last two that are done. */
export function toolGroupDisplayTitle(items: Items): string {
  const tools = groupHeaderTools(items);
  if (tools.length === 0) return groupFallbackLabel(items);
  const done = tools.filter(({ status }) => status !== 'running').slice(-2);
  return done.length > 0 ? done.map(({ title }) => title).join(' · ') : texts.callingTool;
}

export interface GroupToken {
  readonly tool: string;
  readonly icon: ToolIcon;
  readonly count: number;
}

/** One for each call; "grouped": one for each tool. */
export function groupTokens(items: Items, style: ToolGroupStyle): GroupToken[] {
  const calls = groupHeaderTools(items).map(({ tool = 'unknown', icon }) => ({ tool, icon, count: 1 }));
  if (style !== 'grouped') return calls;
  const tools = new Map<string, GroupToken>();
  for (const call of calls) tools.set(call.tool, { ...(tools.get(call.tool) ?? call), count: (tools.get(call.tool)?.count ?? 0) + 1 });
  return [...tools.values()];
}

const GAP = 6;
const ELLIPSIS = 14;

/** Which tokens one line has room for, by their places; -1 stands for those left out. */
export function fitGroupTokens(widths: readonly number[], available: number, keepLast: boolean): number[] {
  const all = widths.map((_, index) => index);
  if (widths.length === 0 || widths.reduce((sum, width) => sum + width + GAP, -GAP) <= available) return all;
  const last = widths.length - 1;
  if (keepLast && last === 0) return all;
  const reserved = keepLast ? (widths[last] ?? 0) + GAP + ELLIPSIS : ELLIPSIS;
  const shown: number[] = [];
  let used = 0;
  for (const [index, width] of widths.entries()) {
    if ((keepLast && index === last) || used + width + GAP + reserved > available) break;
    shown.push(index);
    used += width + GAP;
  }
  return keepLast ? [...shown, -1, last] : [...shown, -1];
}

export interface ChangeTotals {
  readonly additions: number;
  readonly deletions: number;
}

export function changeTotals(changes: readonly FileChange[] = []): ChangeTotals | undefined {
  const sum = (name: keyof ChangeTotals) => changes.reduce((total, change) => total + change[name], 0);
  const totals = { additions: sum('additions'), deletions: sum('deletions') };
  return totals.additions === 0 && totals.deletions === 0 ? undefined : totals;
}

export const groupChangeTotals = (items: Items) => changeTotals(items.flatMap(({ fileChanges = [] }) => fileChanges));

/** The first line that says something. */
export function toolResultSummary(result: string): string {
  const line =
    result
      .split('\n')
      .map((each) => each.trim())
      .find(Boolean) ?? '';
  return line.length > 80 ? `${line.slice(0, 79)}…` : line;
}
