// Where the levels of a slider lie on its track: the first at the left end, the last at the right, the others evenly between.

export function levelIndexFromOffset(x: number, width: number, count: number): number {
  if (width <= 0 || count <= 1) return 0;
  return Math.max(0, Math.min(count - 1, Math.round((x / width) * (count - 1))));
}

export const fractionOf = (index: number, count: number): number => (count > 1 ? index / (count - 1) : 0);

/** The level's name rides just left of the filled part's edge, and never leaves the track. */
export function nameOffset(fraction: number, track: number, name: number): number {
  if (track === 0 || name === 0) return 10;
  return Math.max(10, Math.min(fraction * track - name - 12, track - name - 10));
}
