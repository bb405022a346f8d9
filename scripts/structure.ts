// Checks what no linter sees: which room may import which, exports that nothing imports, files that nothing reaches.
import { execFileSync } from 'node:child_process';
import { readFileSync } from 'node:fs';
import { dirname, join } from 'node:path/posix';

const core = 'src/features/control-plane';

/** What each room may import besides itself; the longest matching name counts. */
const rooms: Readonly<Record<string, readonly string[]>> = {
  lib: [],
  shared: ['lib'],
  'src/platform': ['lib'],
  'src/theme': ['lib', 'src/platform'],
  'src/features': ['lib', 'shared', 'src/platform', core],
  [core]: ['lib', 'shared'],
  [`${core}/core`]: ['lib', 'shared'],
  [`${core}/runtime`]: ['lib', 'shared', 'src/platform', 'src/features'],
  'src/components': ['lib', 'shared', 'src/platform', 'src/theme', 'src/features'],
  screens: ['lib', 'src'],
  sandbox: ['lib', 'shared'],
  tests: ['lib', 'shared', 'src', 'sandbox'],
  bench: ['lib', 'shared', 'src', 'sandbox', 'tests'],
  scripts: ['sandbox', 'tests', 'bench'],
};

// Exceptions, by file. These lists only get shorter: whoever needs his place no longer is reported, too.

/** Something in them has no caller yet. */
const awaitingCallers: readonly string[] = [
  `${core}/core/owner-keys.ts`,
  `${core}/core/session-target.ts`,
  `${core}/prompts/model/ask/ask-selection-state.ts`,
];

/**
 * Rules of the contracts that only the other side follows: the computer, or a later page. Here the sandbox and tests alone know them, so
 * a change shows nothing in the app.
 */
const besideTheApp: readonly string[] = [
  'shared/agent-contract/capability-fixture.ts',
  'shared/agent-contract/log-frames.ts',
  'shared/agent-contract/provider-error.ts',
  'shared/friends/agent-rules.ts',
  'shared/friends/group-mentions.ts',
  'shared/friends/group-readers.ts',
  'shared/friends/group-trigger.ts',
  'shared/friends/member-settings.ts',
  'shared/friends/member-spec.ts',
  'shared/friends/wire/body.ts',
  'shared/friends/wire/canonical-json.ts',
  'shared/friends/wire/header.ts',
  'shared/friends/wire/rules.ts',
  'shared/friends/wire/task-contract.ts',
  'shared/link-telemetry/turn-usage.ts',
  'shared/mobile-net-core/dc-chunk-account-budget.ts',
  'shared/mobile-net-core/dc-request-chunk-assembler.ts',
  `${core}/prompts/model/ask/ask-form-rpc.ts`,
  `${core}/prompts/model/ask/ask-selection-state.ts`,
];
/** What the tests have in the place of a device. */
const standsIn = /^lib\/manual-clock\.ts$|^src\/platform\/([^/]+\/memory|storage-faults)\.ts$/;

/** Subsystems that work for an owner: after a wait, the account, the computer or the session may be another. */
const owned = new RegExp(`^${core}/(account|apps|assets|catalog|connection|prompts|realtime/sync|sessions)/(?!.*model/|drafts/)`);
const asksForOwner = /\b(take|isCurrent|assertCurrent|reading|guard\w*|signal)\b|=== (cacheO|o)wner\b/;
/** These need not ask: their caller does, or what they keep stands under its owner's key. */
const guardedByCaller = [
  'assets/shelf.ts',
  'catalog/computer-settings.ts',
  'catalog/keep-catalog.ts',
  'catalog/speeds.ts',
  'connection/recovery.ts',
  'prompts/read-work-pages.ts',
  'realtime/sync/sync-list.ts',
  'sessions/saved-sessions.ts',
  'sessions/sessions.ts',
].map((file) => `${core}/${file}`);

/**
 * Who hears from the computer how a write has failed, and nothing else: they keep what they send and ask after it, or nobody is told.
 * Everybody else uses `write`, which finds out whether it was done.
 */
const findsOutByItself = [
  `${core}/catalog/computer-settings.ts`,
  `${core}/prompts/create-session.ts`,
  `${core}/prompts/deliver.ts`,
  'src/features/market/favorites.ts',
  'src/features/mini-apps/bridge/app-computer.ts',
  'src/features/mini-apps/bridge/app-files.ts',
];

const entries =
  /^(screens|tests|bench|scripts)\/|^sandbox\/main\.ts$|^src\/features\/mini-apps\/page\/main\.ts$|\.test\.tsx?$|\.config\.m?ts$|^index(\.web)?\.ts$|\.d\.ts$/;

const files = execFileSync('git', ['ls-files', '--cached', '--others', '--exclude-standard', '*.ts', '*.tsx', '*.mts'], {
  encoding: 'utf8',
})
  .split('\n')
  .filter(Boolean);
const texts = new Map<string, string>();
for (const file of files) {
  try {
    texts.set(file, readFileSync(file, 'utf8'));
  } catch {
    // Deleted in the working tree and not committed yet.
  }
}

const roomOf = (file: string) =>
  Object.keys(rooms)
    .filter((name) => file.startsWith(`${name}/`))
    .sort((a, b) => b.length - a.length)[0];

/** A subsystem of the core: they need each other in circles, so values come from a neighbour's `model/` only. */
const subsystemOf = (file: string) => (file.startsWith(`${core}/`) ? file.slice(core.length + 1).split('/')[0] : undefined);

function refusal(file: string, target: string, typesOnly: boolean): string | undefined {
  const own = roomOf(file);
  const other = roomOf(target);
  if (own === undefined || other === undefined || /\.test\.tsx?$/.test(file)) return undefined;
  const from = subsystemOf(file);
  const to = subsystemOf(target);
  if (from !== undefined && to !== undefined) {
    if (from === to || typesOnly || from === 'runtime') return undefined;
    if (to === 'runtime') return 'only the runtime builds services';
    return to === 'core' || target.startsWith(`${core}/${to}/model/`)
      ? undefined
      : `take ${to}'s services as arguments, values from its model/ only`;
  }
  // Screens reach the core by one door; rules and texts they may share with it.
  if (own === 'src/components' && to !== undefined && !typesOnly && to !== 'core' && !target.includes('/model/'))
    return 'components see the core through shell/app-core, its core/ and its model/ folders';
  if (own === other || rooms[own]?.some((allowed) => target.startsWith(`${allowed}/`)) === true) return undefined;
  // The contract of a platform capability may be named anywhere; its implementation is handed in.
  if (typesOnly && /^src\/platform\/[^/]+\/port\.ts$/.test(target)) return undefined;
  return `${own}/ may not import ${other}/`;
}

const problems: string[] = [];
/** Reports a file that does what only those in a list may, and one in the list that does not. */
function check(exceptions: readonly string[], file: string, isOne: boolean, why: string): void {
  if (isOne === exceptions.includes(file)) return;
  problems.push(`${file}: ${isOne ? why : 'take it from its list in scripts/structure.ts'}`);
}
for (const file of [awaitingCallers, besideTheApp, guardedByCaller, findsOutByItself].flat())
  if (!texts.has(file)) problems.push(`${file}: is gone; take it from its list in scripts/structure.ts`);

const imported = new Map<string, Set<string>>();
const edges = new Map<string, string[]>();
/** The same without what only types need. */
const calls = new Map<string, string[]>();
const fromClause =
  /^(?:import|export)\s+(type\s+)?([^'";]*?)\s*from\s+'(\.[^']+)'|^import\s+'(\.[^']+)'|(?:import|require)\('(\.[^']+)'\)/gm;

/** One name may stand for several files, of which the bundler takes the platform's. */
const endings = ['', '/index'].flatMap((folder) =>
  ['', '.web', '.native', '.ios', '.android'].flatMap((platform) => [`${folder}${platform}.ts`, `${folder}${platform}.tsx`]),
);

for (const [file, text] of texts) {
  const targets: string[] = [];
  const called: string[] = [];
  for (const [, type, names = '', a, b, c] of text.matchAll(fromClause)) {
    const base = join(dirname(file), a ?? b ?? c ?? '');
    const found = endings.map((ending) => base + ending).filter((name) => texts.has(name));
    for (const target of found) {
      targets.push(target);
      const used = imported.get(target) ?? new Set<string>();
      imported.set(target, used);
      const list = names
        .replace(/[{}]/g, ',')
        .split(',')
        .map((name) => name.trim())
        .filter(Boolean);
      for (const name of list) used.add(name.replace(/^type /, '').split(' as ')[0] ?? '');
      // What is taken of a module that is loaded later does not stand beside its name.
      if (c !== undefined) used.add('*');
      const typesOnly = type !== undefined || (list.length > 0 && list.every((name) => name.startsWith('type ')));
      const why = refusal(file, target, typesOnly);
      if (why !== undefined) problems.push(`${file}: ${target}: ${why}`);
      if (!typesOnly) called.push(target);
    }
  }
  edges.set(file, targets);
  calls.set(file, called);
}

// A service waits only for services above it in the list, so that no two can wait for each other.
const serviceList = `${core}/runtime/services.ts`;
const listed = texts.get(serviceList) ?? '';
const order = [...listed.matchAll(/^ {2}(\w+): (create\w+),$/gm)].map(([, name = '', creator = '']) => ({
  name,
  file: join(dirname(serviceList), `${new RegExp(`\\b${creator} \\} from '([^']+)'`).exec(listed)?.[1] ?? ''}.ts`),
}));
const makers = new Set(order.map(({ file }) => file));
for (const [place, { name, file }] of order.entries()) {
  const parts = new Set([file]);
  for (const part of parts)
    for (const next of calls.get(part) ?? [])
      if (next.startsWith(`${core}/`) && !makers.has(next) && !next.endsWith('services.ts')) parts.add(next);
  const above = new Set(order.slice(0, place).map((service) => service.name));
  for (const part of parts) {
    const text = texts.get(part) ?? '';
    for (const [, waits = ''] of text.matchAll(/\bAsk<([^,>]+)/g)) {
      const names = waits.startsWith("'") ? waits : new RegExp(`type ${waits} = ([^;]+);`).exec(text)?.[1];
      for (const [, other = ''] of names?.matchAll(/'(\w+)'/g) ?? [])
        if (!above.has(other))
          problems.push(`${part}: ${name} waits for ${other}, which stands below it in ${serviceList}; tell it instead`);
    }
  }
}
if (order.length === 0) problems.push(`${serviceList}: the list of services was not found`);

const pages = files.flatMap((file) => /^screens\/((?:.*\/)?[^_+/][^/]*)\.tsx$/.exec(file)?.[1] ?? []);
const routeTable = 'src/components/shell/routes.ts';
const known = [...(texts.get(routeTable) ?? '').matchAll(/^ {2}'?([^' :]+)'?: \{.*\},$/gm)].map(([, name = '']) => name);
for (const page of pages) if (!known.includes(page)) problems.push(`screens/${page}.tsx: has no row in ${routeTable}`);
for (const name of known) if (!pages.includes(name)) problems.push(`${routeTable}: there is no page ${name}`);

// The map names no file that is gone or has moved, and sends nobody beside the app who wants to change it. A short name is one in the core,
// or in a folder of its line; "X" stands for any.
const map = 'ARCHITECTURE.md';
const inManyFolders = ['model/', 'texts.ts', 'port.ts', 'memory.ts'];
const places = execFileSync('git', ['ls-files', '--cached', '--others', '--exclude-standard'], { encoding: 'utf8' }).split('\n');
const [ofTheApp = '', ofTests = ''] = readFileSync(map, 'utf8').split(/^(?=### Development and tests)/m);
const named = (text: string) => [...text.matchAll(/`((?!X\.)[\w.-][\w./()-]*(?:\/|\.(?:tsx?|cjs)))`/g)].map(([, name = '']) => name);
for (const line of (ofTheApp + ofTests).split('\n')) {
  const folders = ['', 'src/features/control-plane/'];
  const names = named(line).filter((name) => !inManyFolders.includes(name));
  for (const name of names.sort((a, b) => Number(b.endsWith('/')) - Number(a.endsWith('/')))) {
    const folder = folders.findLast((one) => places.some((place) => place.startsWith(one + name)));
    if (folder === undefined) problems.push(`${map}: there is no ${name} where its line says`);
    else folders.push((folder + name).replace(/[^/]+$/, ''));
  }
}
for (const name of named(ofTheApp)) {
  const meant = [...texts.keys()].filter((file) => `/${file}`.includes(`/${name}`) && !file.endsWith('.test.ts'));
  if (meant.length > 0 && meant.every((file) => besideTheApp.includes(file)))
    problems.push(`${map}: ${name} changes nothing in the app; name it among the tests`);
}

/**
 * Time, chance and the network come in as arguments, so that a run can be repeated. Only these places may touch them, among them the
 * script that runs in the pages of mini apps.
 */
const free =
  /^(src\/platform|src\/features\/mini-apps\/page|tests|bench|scripts|sandbox\/serve)\/|^src\/features\/mini-apps\/page-script\.ts$|^sandbox\/main\.ts$|^lib\/manual-clock\.ts$|\.test\.tsx?$/;
const touches = /\bDate\.now\(|new Date\(\)|\bMath\.random\(|\bperformance\.now\(|(?<![.\w])(?:setTimeout|setInterval|fetch)\(/;
for (const [file, text] of texts) {
  const found = free.test(file) ? null : touches.exec(text);
  if (found !== null) problems.push(`${file}: ${found[0]}…) belongs to src/platform; take it as an argument`);
}

for (const [file, text] of texts) {
  if (!owned.test(file) || file.endsWith('.test.ts')) continue;
  const isUnguarded = text.split(/\bawait /).length > 2 && !asksForOwner.test(text);
  check(guardedByCaller, file, isUnguarded, 'waits, and never asks whether its owner is still there (lib/job.ts)');
}

for (const [file, text] of texts)
  if (file.startsWith('src/') && !file.endsWith('.test.ts'))
    check(findsOutByItself, file, text.includes('computer.send'), 'use computer.write');

const reachedFrom = (from: RegExp) => {
  const found = new Set<string>();
  const visit = (file: string) => {
    if (found.has(file)) return;
    found.add(file);
    edges.get(file)?.forEach(visit);
  };
  files.filter((file) => from.test(file)).forEach(visit);
  return found;
};
const reached = reachedFrom(entries);
const shipped = reachedFrom(/^index(\.web)?\.ts$|^screens\/|^src\/features\/mini-apps\/page\/main\.ts$/);
for (const file of texts.keys()) {
  if (!/^(lib|shared|src)\//.test(file) || /\.test\.tsx?$|\.d\.ts$/.test(file) || standsIn.test(file)) continue;
  check(besideTheApp, file, !shipped.has(file), 'only tests and the sandbox reach it');
}
for (const [file, text] of texts) {
  if (entries.test(file)) continue;
  const idle: string[] = [];
  if (!reached.has(file)) idle.push('this file');
  else
    for (const [, name = ''] of text.matchAll(
      /^export (?:async )?(?:function\*?|const|let|class|interface|type|enum|abstract class) (\w+)/gm,
    ))
      if (imported.get(file)?.has(name) !== true && imported.get(file)?.has('*') !== true) idle.push(name);
  check(awaitingCallers, file, idle.length > 0, `nothing imports ${idle.join(', ')}`);
}
console.log(problems.slice(0, 40).join('\n'));
console.log(`${texts.size} files, ${problems.length} problems`);
process.exitCode = problems.length === 0 ? 0 : 1;
