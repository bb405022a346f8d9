// A contract is a set of promises that every side of a capability keeps. It runs in Node and, loaded as it is, in a browser's
// page, where there is no test runner.

export type Contract<Side> = Readonly<Record<string, (side: Side) => Promise<void>>>;

/** Compares by their JSON text, which names the difference when they differ. */
export function same(actual: unknown, expected: unknown): void {
  const [seen, wanted] = [JSON.stringify(actual), JSON.stringify(expected)];
  if (seen !== wanted) throw new Error(`${String(seen).slice(0, 500)} instead of ${String(wanted).slice(0, 500)}`);
}

export async function fails(work: () => unknown): Promise<unknown> {
  try {
    await work();
  } catch (error) {
    return error;
  }
  throw new Error('it did not fail');
}
