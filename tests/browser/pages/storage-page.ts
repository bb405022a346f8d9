// Runs in a page: the browser's stores, kept to their contracts and written to until somebody pulls the plug.
import { sha256HexOfText } from '../../../lib/sha256';
import { digest } from '../../../src/platform/digest';
import { createBrowserFiles } from '../../../src/platform/files/indexed-db.web';
import { largeFiles } from '../../../src/platform/large-files/index.web';
import { createBrowserTextStore } from '../../../src/platform/text-store/indexed-db.web';
import { filesContract, largeFilesContract, textStoreContract } from '../../contracts/platform-storage';

/** Given by the test. */
declare function confirmWrite(store: 'texts' | 'files', number: number): Promise<void>;

const databases = () => indexedDB;

async function openFiles() {
  const files = createBrowserFiles({
    databases,
    now: () => Date.now(),
    newId: () => crypto.randomUUID(),
    estimateFreeBytes: () => Promise.resolve(1),
  });
  await files.ready();
  return files;
}

const openTexts = (name: string) => createBrowserTextStore(databases, name);

/** Keeps every contract on a fresh store and answers what went wrong. */
async function keepContracts(): Promise<string[]> {
  const broken: string[] = [];
  const note = (promise: string) => (error: unknown) => void broken.push(`${promise}: ${String(error)}`);
  let count = 0;
  for (const [promise, keep] of Object.entries(textStoreContract)) {
    const name = `texts ${++count}`;
    await keep(() => openTexts(name)).catch(note(promise));
  }
  for (const [promise, keep] of Object.entries(filesContract)) await keep(openFiles).catch(note(promise));
  for (const [promise, keep] of Object.entries(largeFilesContract)) await keep(() => largeFiles).catch(note(promise));
  const texts = ['', '{"a":"你好 😀"}', '会'.repeat(80_000), 'x'.repeat(400_000), 'y'];
  const digests = await Promise.all(texts.map(digest.text));
  if (digests.join() !== texts.map(sha256HexOfText).join()) broken.push('digests texts of every size, also at once');
  return broken;
}

const filler = 'x'.repeat(80_000);

/** Writes ever higher numbers, and reports each that is confirmed. */
async function writeForEver(): Promise<void> {
  const texts = openTexts('killed');
  const files = await openFiles();
  await Promise.all([
    (async () => {
      for (let number = 1; ; number++) {
        await Promise.all([texts.set('a', `${number}:${filler}`), texts.set('b', `${number}:${filler}`)]);
        void confirmWrite('texts', number);
      }
    })(),
    (async () => {
      for (let number = 1; ; number++) {
        for (const name of ['a', 'b']) files.writeText(files.documentDirectory + name, `${number}:${filler}`);
        await files.flushed();
        void confirmWrite('files', number);
      }
    })(),
  ]);
}

/** The numbers that are left, or "torn". */
async function readBack(): Promise<Record<'texts' | 'files', (number | 'torn')[]>> {
  const numberOf = (text: string | null) => {
    const [number = '', rest] = (text ?? `0:${filler}`).split(':');
    return rest === filler ? Number(number) : 'torn';
  };
  const texts = openTexts('killed');
  const files = await openFiles();
  const read = (name: string) =>
    files.info(files.documentDirectory + name) === null ? null : files.readText(files.documentDirectory + name);
  return { texts: (await Promise.all([texts.get('a'), texts.get('b')])).map(numberOf), files: [read('a'), read('b')].map(numberOf) };
}

export const storagePage = { keepContracts, writeForEver, readBack };
Object.assign(globalThis, storagePage);
