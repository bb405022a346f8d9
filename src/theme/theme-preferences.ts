// The user's choice of theme: what is stored, how a damaged record reads, which palette follows from it.
import { fieldsOf, parseJson } from '../../lib/json';
import { createSerialQueue } from '../../lib/serial-queue';
import type { SecureStore } from '../platform/secure-store/port';

const appearances = ['system', 'dark', 'light'] as const;
const families = ['charcoal', 'aurora', 'paper', 'morning'] as const;

export type ThemeAppearance = (typeof appearances)[number];
export type ThemeFamily = (typeof families)[number];
export type ThemeMode = 'dark' | 'light';

export interface ThemePrefs {
  readonly appearance: ThemeAppearance;
  /** Only decides which appearance choosing it sets; the palette follows the appearance. */
  readonly family: ThemeFamily;
}

export const DEFAULT_THEME_PREFS: ThemePrefs = { appearance: 'dark', family: 'charcoal' };

const storageKey = 'orvo.mobile.theme-prefs';

export function appearanceOfFamily(family: ThemeFamily): ThemeMode {
  return family === 'paper' || family === 'morning' ? 'light' : 'dark';
}

export function themeMode(appearance: ThemeAppearance, deviceScheme: string | null | undefined): ThemeMode {
  if (appearance !== 'system') return appearance;
  return deviceScheme === 'light' ? 'light' : 'dark';
}

/** A field with an unknown value falls back alone; a text that is no record gives the defaults. */
export function readThemePrefs(text: string | null): ThemePrefs {
  const { appearance, family } = fieldsOf(parseJson(text));
  return {
    appearance: appearances.find((name) => name === appearance) ?? DEFAULT_THEME_PREFS.appearance,
    family: families.find((name) => name === family) ?? DEFAULT_THEME_PREFS.family,
  };
}

export interface ThemePreferences {
  loadThemePrefs(): Promise<ThemePrefs>;
  /** Lays the given fields over what is stored. Saves follow one another, so none undoes an earlier one. */
  saveThemePrefs(change: Partial<ThemePrefs>): Promise<ThemePrefs>;
}

/** Never fails: a store that cannot be read gives the defaults, a write that fails leaves the choice for this run only. */
export function createThemePreferences(store: Pick<SecureStore, 'get' | 'set'>): ThemePreferences {
  const saves = createSerialQueue();
  const loadThemePrefs = async () => readThemePrefs(await store.get(storageKey).catch(() => null));
  return {
    loadThemePrefs,
    saveThemePrefs: (change) =>
      saves.run(async () => {
        const prefs = { ...(await loadThemePrefs()), ...change };
        await store.set(storageKey, JSON.stringify(prefs)).catch(() => undefined);
        return prefs;
      }),
  };
}
