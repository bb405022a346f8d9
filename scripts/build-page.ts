// npm run build:page makes one text of the script that mini apps' pages run (src/features/mini-apps/page), in the syntax of 2018.
// With --check it only says whether that text is still what its sources give.
import { readFileSync, writeFileSync } from 'node:fs';
import { build } from 'vite';

const place = 'src/features/mini-apps/page-script.ts';

const built = await build({
  configFile: false,
  logLevel: 'error',
  build: {
    write: false,
    target: 'es2018',
    rollupOptions: { input: 'src/features/mini-apps/page/main.ts', output: { format: 'iife' } },
  },
});
const [chunk] = 'output' in built ? built.output : [];
if (chunk?.type !== 'chunk') throw new Error('The page gave no script.');
const text = `/** Made by "npm run build:page": what every page runs before its own scripts. */\nexport const pageScript =\n  ${JSON.stringify(chunk.code.trim())};\n`;

if (!process.argv.includes('--check')) writeFileSync(place, text);
else if (readFileSync(place, 'utf8') !== text) {
  console.error(`${place} is not what its sources give: npm run build:page`);
  process.exitCode = 1;
}
