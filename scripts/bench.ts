// npm run bench: lists the benchmarks, or runs those that are named. One line of JSON a figure; --json prints nothing else.
import { allBenchmarks } from '../bench/all';
import type { Figure } from '../bench/benchmark';

/** tsx gives every function its name anew each time it is made, which the built app does not: a quarter of what a change of the store takes. */
const { defineProperty } = Object;
Object.defineProperty = (target, key, how) => (key === 'name' && typeof target === 'function' ? target : defineProperty(target, key, how));

const words = process.argv.slice(2);
const quiet = words.includes('--json');
const names = words.filter((word) => !word.startsWith('--'));
const benchmarks = await allBenchmarks();
const unknown = names.filter((name) => !benchmarks.has(name));
if (names.length === 0 || unknown.length > 0) {
  if (unknown.length > 0) console.error(`There is no benchmark ${unknown.map((name) => `"${name}"`).join(', ')}. These are:`);
  for (const [title, { about }] of benchmarks) console.log(`${title.padEnd(24)}${about}`);
  process.exit(unknown.length > 0 ? 1 : 0);
}

const rounded = (value: number) => Number(value.toPrecision(4));
for (const name of names) {
  const benchmark = benchmarks.get(name);
  if (!quiet) console.log(`${name}: ${benchmark?.about}`);
  const missed: Figure[] = [];
  await benchmark?.run({
    tiny: words.includes('--tiny'),
    size: (full, tiny) => (words.includes('--tiny') ? tiny : full),
    report(figure) {
      const { ours, peer, goal, atLeast = false } = figure;
      const ratio = peer === undefined ? undefined : ours / peer;
      const judged = ratio ?? ours;
      if (goal !== undefined && (atLeast ? judged < goal : judged > goal)) missed.push(figure);
      console.log(
        JSON.stringify({
          bench: name,
          figure: figure.figure,
          ours: rounded(ours),
          ...(peer === undefined ? {} : { peer: rounded(peer), ratio: rounded(ours / peer) }),
          ...(goal === undefined ? {} : { goal }),
          ...(atLeast ? { atLeast } : {}),
        }),
      );
    },
  });
  if (!quiet && missed.length > 0) console.log(`missed: ${missed.map(({ figure }) => figure).join('; ')}`);
}
process.exit(0);
