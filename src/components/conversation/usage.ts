// How full the assistant's memory is, and what a session has used so far.
import type { UsageLine } from '../../features/control-plane/sessions/model/rows/chat-row';
import { formatTokenCount } from '../conversation-rows/formats';
import { usageTexts as texts } from './texts';

export const CTX_RING_RADIUS = 6;
export const CTX_RING_CIRCUMFERENCE = 2 * Math.PI * CTX_RING_RADIUS;
/** From here on little room is left. */
const CTX_WARN_PERCENT = 70;
/** The same in both palettes. */
export const CTX_WARN_COLOR = '#e8a13c';

type Percent = number | null | undefined;

function normalizeCtxPercent(percent: Percent): number | null {
  if (percent === null || percent === undefined || Number.isNaN(percent)) return null;
  return Math.min(100, Math.max(0, Math.round(percent)));
}

export const ringDashoffset = (percent: Percent): number => CTX_RING_CIRCUMFERENCE * (1 - (normalizeCtxPercent(percent) ?? 0) / 100);

export const isContextNearlyFull = (percent: Percent): boolean => (normalizeCtxPercent(percent) ?? 0) >= CTX_WARN_PERCENT;

export function formatCtxPercent(percent: Percent): string {
  const known = normalizeCtxPercent(percent);
  return known === null ? '—' : `${known}%`;
}

/** In dollars; small amounts need a digit more. */
export function formatDetailCost(cost = 0): string {
  if (!Number.isFinite(cost) || cost < 0) return '$0.000';
  return `$${cost.toFixed(cost >= 1 ? 2 : 3)}`;
}

export function buildUsageDetailRows(line: UsageLine, speedBadge: string | null) {
  const { input, output, cacheRead, cacheWrite, cost, contextUsed, contextLimit, ctxPercent } = line;
  return [
    { label: texts.input, value: formatTokenCount(input) },
    { label: texts.output, value: formatTokenCount(output) },
    ...(cacheRead > 0 ? [{ label: texts.cacheRead, value: formatTokenCount(cacheRead) }] : []),
    ...(cacheWrite > 0 ? [{ label: texts.cacheWrite, value: formatTokenCount(cacheWrite) }] : []),
    { label: texts.cost, value: formatDetailCost(cost) },
    {
      label: texts.context,
      value: `${formatTokenCount(contextUsed)} / ${formatTokenCount(contextLimit)}（${formatCtxPercent(ctxPercent)}）`,
    },
    { label: texts.speed, value: speedBadge ?? '—' },
  ];
}
