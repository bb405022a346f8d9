/** `now`, with every part that equals its counterpart in `before` replaced by that: comparing objects then tells what has changed. */
export function keepEqual<Value>(before: unknown, now: Value): Value {
  if (Object.is(before, now) || typeof before !== 'object' || typeof now !== 'object' || before === null || now === null) return now;
  const then = before as Readonly<Record<string, unknown>>;
  const parts = now as Record<string, unknown>;
  const names = Object.keys(parts);
  let isEqual = names.length === Object.keys(then).length;
  for (const name of names) {
    parts[name] = keepEqual(then[name], parts[name]);
    isEqual &&= Object.is(parts[name], then[name]);
  }
  return isEqual ? (before as Value) : now;
}
