// The theme in force for everything below, and the user's choice of it.
import { createContext, useContext, useMemo, useSyncExternalStore, type ReactNode } from 'react';
import { useColorScheme } from 'react-native';
import { charcoalTheme, paperWhiteTheme, type Theme } from './theme';
import type { ThemeChoice } from './theme-choice';
import {
  appearanceOfFamily,
  DEFAULT_THEME_PREFS,
  themeMode,
  type ThemeAppearance,
  type ThemeFamily,
  type ThemeMode,
  type ThemePrefs,
} from './theme-preferences';

interface ThemeContext {
  readonly theme: Theme;
  readonly mode: ThemeMode;
  readonly prefs: ThemePrefs;
  readonly hydrated: boolean;
  readonly setAppearance: (appearance: ThemeAppearance) => void;
  readonly setFamily: (family: ThemeFamily) => void;
}

/** On its own, so that reading the stored choice draws nothing again that looks the same afterwards. */
const InForce = createContext(charcoalTheme);

const Context = createContext<ThemeContext>({
  theme: charcoalTheme,
  mode: 'dark',
  prefs: DEFAULT_THEME_PREFS,
  hydrated: false,
  setAppearance: () => undefined,
  setFamily: () => undefined,
});

export function AppThemeProvider({ choice, children }: { readonly choice: ThemeChoice; readonly children: ReactNode }) {
  const { prefs, hydrated } = useSyncExternalStore(choice.subscribe, choice.current);
  const mode = themeMode(prefs.appearance, useColorScheme());
  const value = useMemo(
    (): ThemeContext => ({
      theme: mode === 'light' ? paperWhiteTheme : charcoalTheme,
      mode,
      prefs,
      hydrated,
      setAppearance: (appearance) => {
        choice.choose({ appearance });
      },
      setFamily: (family) => {
        choice.choose({ family, appearance: appearanceOfFamily(family) });
      },
    }),
    [choice, mode, prefs, hydrated],
  );
  return (
    <Context value={value}>
      <InForce value={value.theme}>{children}</InForce>
    </Context>
  );
}

/** Dark whatever was chosen: for what lies on a camera's picture. */
export function DarkTheme({ children }: { readonly children: ReactNode }) {
  return <InForce value={charcoalTheme}>{children}</InForce>;
}

export const useThemeContext = (): ThemeContext => useContext(Context);

export const useTheme = (): Theme => useContext(InForce);
