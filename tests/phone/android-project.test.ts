// What becomes of app.json and our own plugins when the Android project is made.
import { execFileSync } from 'node:child_process';
import { copyFileSync, mkdtempSync, readFileSync, rmSync, symlinkSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join, resolve } from 'node:path';
import { expect, it } from 'vitest';

it('makes an Android project with everything that only the phone’s own side can do', () => {
  const folder = mkdtempSync(join(tmpdir(), 'android-'));
  try {
    for (const name of ['app.config.cjs', 'app.json', 'assets', 'node_modules', 'plugins']) symlinkSync(resolve(name), join(folder, name));
    copyFileSync('package.json', join(folder, 'package.json'));
    const words = ['expo', 'prebuild', '--platform', 'android', '--template', './node_modules/expo/template.tgz', '--no-install'];
    execFileSync('npx', words, { cwd: folder, stdio: 'pipe', env: { ...process.env, CI: '1', EXPO_OFFLINE: '1' } });
    const read = (path: string) => readFileSync(join(folder, 'android/app/src/main', path), 'utf8');

    const manifest = read('AndroidManifest.xml');
    // Other text or another SIM card does not take the user out of the conversation.
    expect(manifest).toMatch(/android:configChanges="[^"]*\bfontScale\b[^"]*\bmcc\b/);
    // Other apps offer Orvo for their files, one or several.
    expect(manifest).toMatch(/android\.intent\.action\.SEND"[^]*android\.intent\.action\.SEND_MULTIPLE"/);
    // No write is repeated behind the app's back.
    expect(read('java/app/orvo/mobile/MainApplication.kt')).toContain('WritesOnce.install(this)');
    expect(read('java/app/orvo/mobile/WritesOnce.java')).toContain('isOneShot');
  } finally {
    rmSync(folder, { recursive: true });
  }
});
