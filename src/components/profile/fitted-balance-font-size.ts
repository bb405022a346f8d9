const baseSize = 32;

/** The size at which a text that is `natural` wide at 32 points fits; never a little too large. */
export function fittedBalanceFontSize(available: number, natural: number): number {
  if (available <= 0 || natural <= available) return baseSize;
  return Math.max(0.01, Math.trunc((baseSize * 100 * available) / natural) / 100);
}
