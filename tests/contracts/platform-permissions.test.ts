/*
 * Works out which permissions the Android app would ask for and compares them with a fixed list.
 * They come from the manifests of the installed packages and from the app's own configuration as
 * Expo resolves it; the app's explicit removals are then taken out. Paths are relative, so it must
 * run in the project's root with the packages installed.
 */
import { execFileSync } from 'node:child_process';
import { existsSync, readFileSync } from 'node:fs';
import { expect, it } from 'vitest';

interface AndroidProject {
  readonly _internal: {
    readonly modResults: {
      readonly android: {
        readonly manifest: {
          readonly manifest: { readonly 'uses-permission': readonly { readonly $: Readonly<Record<string, string>> }[] };
        };
      };
    };
  };
}

interface Package {
  readonly dependencies: Readonly<Record<string, string>>;
  readonly expo: { readonly autolinking: { readonly android: { readonly exclude: readonly string[] } } };
}

/**
 * Only the `android.permission.` prefix goes; a permission from another namespace keeps its full
 * name.
 */
const nameOf = (permission = '') => permission.replace(/^android\.permission\./, '');

/** What the packages ask for by themselves; the system's build adds it to the app's own manifest. */
function permissionsOfPackages(): string[] {
  const { dependencies, expo } = JSON.parse(readFileSync('package.json', 'utf8')) as Package;
  const { exclude } = expo.autolinking.android;
  return Object.keys(dependencies).flatMap((name) => {
    const manifest = `node_modules/${name}/android/src/main/AndroidManifest.xml`;
    // Packages excluded from autolinking, or without an Android manifest, add nothing.
    if (exclude.includes(name) || !existsSync(manifest)) return [];
    return Array.from(readFileSync(manifest, 'utf8').matchAll(/<uses-permission[^>]*?android:name="([^"]+)"/g), ([, found]) =>
      nameOf(found),
    );
  });
}

it('asks an Android phone for nothing that the app does not use', () => {
  const project = execFileSync(process.execPath, ['node_modules/expo/bin/cli', 'config', '--type', 'introspect', '--json'], {
    encoding: 'utf8',
    env: { ...process.env, EXPO_OFFLINE: '1', EXPO_NO_TELEMETRY: '1' },
    maxBuffer: 2 ** 26,
  });
  const own = (JSON.parse(project) as AndroidProject)._internal.modResults.android.manifest.manifest['uses-permission'];
  const asked = new Set(permissionsOfPackages());
  for (const { $ } of own) asked.add(nameOf($['android:name']));
  // Removal needs a pass of its own after all names are in. The loop above adds even entries
  // marked `remove`, and a package may have asked for the same name.
  for (const { $ } of own) if ($['tools:node'] === 'remove') asked.delete(nameOf($['android:name']));
  // Sorted, so the order of packages does not matter. A new permission fails the test until it is
  // listed here.
  expect([...asked].sort()).toEqual([
    'ACCESS_NETWORK_STATE',
    'ACCESS_WIFI_STATE',
    'CAMERA',
    'INTERNET',
    'MODIFY_AUDIO_SETTINGS',
    'READ_EXTERNAL_STORAGE',
    'RECORD_AUDIO',
    'VIBRATE',
    'WAKE_LOCK',
    'WRITE_EXTERNAL_STORAGE',
  ]);
});
