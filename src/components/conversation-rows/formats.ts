/** "999", "12.3k", "120k", "1.2M". */
export function formatTokenCount(count: number): string {
  if (!Number.isFinite(count) || count < 0) return '0';
  if (count < 1000) return String(Math.round(count));
  if (count >= 1_000_000) return `${(count / 1_000_000).toFixed(1)}M`;
  const thousands = count / 1000;
  return `${thousands >= 100 ? Math.round(thousands) : thousands.toFixed(1)}k`;
}

/** "45s", then "1:05"; minutes go on counting beyond the hour. */
export function formatDurationMs(ms: number): string {
  if (!Number.isFinite(ms) || ms < 0) return '0s';
  const seconds = Math.round(ms / 1000);
  return seconds < 60 ? `${seconds}s` : `${Math.floor(seconds / 60)}:${String(seconds % 60).padStart(2, '0')}`;
}

const LONGEST = 2048;

export const truncateText = (text: string): string => (text.length > LONGEST ? `${text.slice(0, LONGEST)}…` : text);
