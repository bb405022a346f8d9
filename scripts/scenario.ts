// npm run scenario: lists the scenarios, or runs the one that is named and says what it saw.
import { allScenarios } from '../tests/scenarios/all';

const [name, ...words] = process.argv.slice(2);
const scenarios = await allScenarios();
const chosen = name === undefined ? undefined : scenarios.get(name);
if (chosen === undefined) {
  if (name !== undefined) console.error(`There is no scenario "${name}". These are:`);
  for (const [title, { about }] of scenarios) console.log(`${title.padEnd(24)}${about}`);
  process.exit(name === undefined ? 0 : 1);
}
try {
  await chosen.run({ say: console.log, words });
  console.log(`\n${name}: as promised`);
  process.exit(0);
} catch (error) {
  console.error(error);
  console.error(`\n${name}: FAILED`);
  process.exit(1);
}
