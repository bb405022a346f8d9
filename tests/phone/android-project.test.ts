// What becomes of app.json and our own plugins when the Android project is made.
import { execFileSync, spawnSync } from 'node:child_process';
import { cpSync, mkdirSync, mkdtempSync, readdirSync, readFileSync, realpathSync, rmSync, symlinkSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { basename, delimiter, dirname, join, resolve } from 'node:path';
import { afterAll, beforeAll, expect, it } from 'vitest';
import { programs, stubs } from './java';

const folder = realpathSync(mkdtempSync(join(tmpdir(), 'android-')));
const read = (path: string) => readFileSync(join(folder, path), 'utf8');
/** Where our own classes lie. */
const own = 'android/app/src/main/java/app/orvo/mobile';
const patched = readdirSync('plugins/patches').map((name) => basename(name, '.patch'));
const run = (command: string, ...words: readonly string[]) =>
  execFileSync(command, words, { cwd: folder, encoding: 'utf8', stdio: 'pipe', env: { ...process.env, CI: '1', EXPO_OFFLINE: '1' } });

beforeAll(() => {
  for (const name of ['app.config.cjs', 'package.json', 'plugins']) cpSync(name, join(folder, name), { recursive: true });
  mkdirSync(join(folder, 'node_modules'));
  for (const name of readdirSync('node_modules')) {
    const [from, to] = [resolve('node_modules', name), join(folder, 'node_modules', name)];
    // These are changed: the tests' own must stay as they are.
    if (patched.includes(name)) cpSync(from, to, { recursive: true });
    else symlinkSync(from, to);
  }
  // Most of the time would go into pictures.
  const { expo } = JSON.parse(readFileSync('app.json', 'utf8')) as { expo: Record<string, object> };
  const plain = JSON.stringify({ expo: { ...expo, icon: undefined, android: { ...expo['android'], adaptiveIcon: undefined } } });
  writeFileSync(join(folder, 'app.json'), plain.replace('"image":"./assets/icon-foreground.png",', ''));
  run('git', 'init', '-q');
  const words = ['prebuild', '--platform', 'android', '--template', './node_modules/expo/template.tgz', '--no-install'];
  run('node', 'node_modules/expo/bin/cli', ...words);
}, 120_000);
afterAll(() => {
  rmSync(folder, { recursive: true });
});

it('makes an Android project with everything that only the phone’s own side can do', () => {
  const manifest = read('android/app/src/main/AndroidManifest.xml');
  // Other text or another SIM card does not take the user out of the conversation, and no other app puts a page in front of it.
  expect(manifest).toMatch(/android:configChanges="[^"]*\bfontScale\b[^"]*\bmcc\b/);
  expect(manifest).toContain('android:taskAffinity=""');
  // Other apps offer Orvo for their files, one or several.
  expect(manifest).toMatch(/android\.intent\.action\.SEND"[^]*android\.intent\.action\.SEND_MULTIPLE"/);
  expect(read(`${own}/MainApplication.kt`)).toMatch(/super\.onCreate\(\)[^]*WritesOnce\.install\(this\)[^]*loadReactNative\(this\)/);
  expect(read(`${own}/MainActivity.kt`)).toMatch(
    /OpenedOnce\.save\(outState\)[^]*OpenedOnce\.open\(this, savedInstanceState\)[^]*super\.onCreate/,
  );
});

it('mends packages, and has none of them built from what their makers have compiled', () => {
  const { configuration, modules } = JSON.parse(run('npx', 'expo-modules-autolinking', 'resolve', '--platform', 'android', '--json')) as {
    configuration: { buildFromSource: string[] };
    modules: { packageName: string }[];
  };
  const compiled = modules.map(({ packageName }) => packageName).filter((name) => !configuration.buildFromSource.includes(name));
  expect(patched.filter((name) => compiled.includes(name))).toEqual([]);
  for (const name of patched) {
    const patch = readFileSync(`plugins/patches/${name}.patch`, 'utf8');
    const [, file = ''] = /^\+{3} b\/(.*)$/m.exec(patch) ?? [];
    const [, line = ''] = /^\+([^+].*)$/m.exec(patch) ?? [];
    expect(read(`node_modules/${name}/${file}`)).toContain(line);
  }
  // Else the page of a mini app hears whatever the app itself may hear.
  const webView = 'node_modules/react-native-webview/android/src/main/java/com/reactnativecommunity/webview/RNCWebChromeClient.java';
  expect(read(webView)).toMatch(/ onPermissionRequest\([^)]*\) \{\s*request\.deny\(\);\s*\}/);
});

const hasJdk = spawnSync('javac', ['-version']).status === 0;

it.skipIf(!hasJdk)('has Java that compiles, and does what it is there for (needs a JDK)', () => {
  const fileOf = (name: string) => `java/${name.replaceAll('.', '/')}.java`;
  for (const [name, text] of Object.entries({ ...stubs, ...programs })) {
    mkdirSync(join(folder, dirname(fileOf(name))), { recursive: true });
    writeFileSync(join(folder, fileOf(name)), `package ${name.replace(/\.\w+$/, '')};\n${text}`);
  }
  const files = readdirSync(join(folder, own)).flatMap((name) => (name.endsWith('.java') ? `${own}/${name}` : []));
  const sources = ['java', 'android/app/src/main/java', 'node_modules/react-native-tcp-socket/android/src/main/java'].join(delimiter);
  run('javac', '-Werror', '-proc:none', '-d', 'classes', '-sourcepath', sources, ...files, ...Object.keys(programs).map(fileOf));
  const say = (name: string) => run('java', '-cp', 'classes', name).trim().split('\n');
  expect(say('app.orvo.mobile.Send')).toEqual([
    'GET https: again if need be',
    'GET http: again if need be',
    'POST https: once',
    'POST http: on a new connection, once',
    'DELETE https: once',
    'DELETE http: on a new connection, once',
  ]);
  expect(say('app.orvo.mobile.OpenAgain')).toEqual(['first: send', 'not taken yet: send', 'taken: main', 'from the recent apps: main']);
  expect(say('com.asterinet.react.tcpsocket.CountThreads')).toEqual(['left: 0']);
});
