// The choice of theme in force: the stored one as soon as it is read, then what the user chooses, at once.
import { createListeners } from '../../lib/listeners';
import { DEFAULT_THEME_PREFS, type ThemePreferences, type ThemePrefs } from './theme-preferences';

interface CurrentChoice {
  readonly prefs: ThemePrefs;
  /** Whether the stored choice has been read; until then the defaults are drawn. */
  readonly hydrated: boolean;
}

export interface ThemeChoice {
  /** Settles when the stored choice is in force. */
  readonly restored: Promise<void>;
  current(): CurrentChoice;
  subscribe(listener: () => void): () => void;
  choose(change: Partial<ThemePrefs>): void;
}

/** Reads at once. */
export function createThemeChoice({ loadThemePrefs, saveThemePrefs }: ThemePreferences): ThemeChoice {
  const changed = createListeners<void>();
  let now: CurrentChoice = { prefs: DEFAULT_THEME_PREFS, hydrated: false };
  const adopt = (next: CurrentChoice) => {
    now = next;
    changed.tell();
  };
  return {
    restored: loadThemePrefs().then((prefs) => {
      adopt({ prefs, hydrated: true });
    }),
    current: () => now,
    subscribe: (listener) => changed.add(listener),
    choose(change) {
      adopt({ ...now, prefs: { ...now.prefs, ...change } });
      void saveThemePrefs(change);
    },
  };
}
