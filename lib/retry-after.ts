/** How many milliseconds from now a "Retry-After" names, in seconds or as a date; nothing when it cannot be read. */
export function retryAfterMs(text: string | undefined, now: number): number | undefined {
  const told = text?.trim() ?? '';
  const ms = /^\d+$/.test(told) ? Number(told) * 1000 : Date.parse(told) - now;
  return Number.isNaN(ms) ? undefined : ms;
}
