import { expect, it } from 'vitest';
import { createThemePreferences, readThemePrefs, themeMode, type ThemePreferences } from './theme-preferences';

it.each([
  [null, 'dark', 'charcoal'],
  ['{', 'dark', 'charcoal'],
  ['null', 'dark', 'charcoal'],
  ['{"appearance":"light","family":"neon","more":1}', 'light', 'charcoal'],
  ['{"appearance":7,"family":"morning"}', 'dark', 'morning'],
])('reads %s as %s, %s', (text, appearance, family) => {
  expect(readThemePrefs(text)).toEqual({ appearance, family });
});

it('follows the device only when asked to, and only towards light', () => {
  expect([themeMode('system', null), themeMode('system', 'light'), themeMode('light', 'dark')]).toEqual(['dark', 'light', 'light']);
});

it('loses neither of two choices made at once, and lives with a store that fails', async () => {
  const stored = new Map<string, string>();
  const preferences = createThemePreferences({
    get: async (key) => stored.get(key) ?? null,
    set: async (key, value) => void stored.set(key, value),
  });
  await Promise.all([preferences.saveThemePrefs({ appearance: 'light' }), preferences.saveThemePrefs({ family: 'paper' })]);
  expect([...stored]).toEqual([['orvo.mobile.theme-prefs', '{"appearance":"light","family":"paper"}']]);

  const fail = () => Promise.reject(new Error('broken'));
  const broken: ThemePreferences = createThemePreferences({ get: fail, set: fail });
  expect(await broken.saveThemePrefs({ family: 'paper' })).toEqual({ appearance: 'dark', family: 'paper' });
});
