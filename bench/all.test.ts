import { describe, expect, it } from 'vitest';
import { allBenchmarks } from './all';
import type { Figure } from './benchmark';

const quick = [...(await allBenchmarks())].filter(([, { heavy }]) => heavy !== true);

describe.runIf(quick.length > 0)('benchmarks still run', () => {
  it.each(quick)('%s', async (_name, benchmark) => {
    const figures: Figure[] = [];
    await benchmark.run({ tiny: true, size: (_full, tiny) => tiny, report: (figure) => figures.push(figure) });
    expect(figures.length).toBeGreaterThan(0);
  });
});
