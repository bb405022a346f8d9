// The theme in force for everything below, and the user's choice of it. A choice shows at once and is then stored.
import { createContext, useContext, useEffect, useMemo, useState, type ReactNode } from 'react';
import { useColorScheme } from 'react-native';
import { charcoalTheme, paperWhiteTheme, type Theme } from './theme';
import {
  appearanceOfFamily,
  DEFAULT_THEME_PREFS,
  themeMode,
  type ThemeAppearance,
  type ThemeFamily,
  type ThemeMode,
  type ThemePreferences,
  type ThemePrefs,
} from './theme-preferences';

export interface ThemeContext {
  readonly theme: Theme;
  readonly mode: ThemeMode;
  readonly prefs: ThemePrefs;
  /** Whether the stored choice has been read; until then the defaults are drawn. */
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

export function AppThemeProvider({ preferences, children }: { readonly preferences: ThemePreferences; readonly children: ReactNode }) {
  const [{ prefs, hydrated }, setState] = useState({ prefs: DEFAULT_THEME_PREFS, hydrated: false });
  const mode = themeMode(prefs.appearance, useColorScheme());

  useEffect(() => {
    let mounted = true;
    void preferences.loadThemePrefs().then((stored) => {
      if (mounted) setState({ prefs: stored, hydrated: true });
    });
    return () => {
      mounted = false;
    };
  }, [preferences]);

  const value = useMemo((): ThemeContext => {
    const choose = (change: Partial<ThemePrefs>) => {
      setState((state) => ({ ...state, prefs: { ...state.prefs, ...change } }));
      void preferences.saveThemePrefs(change);
    };
    return {
      theme: mode === 'light' ? paperWhiteTheme : charcoalTheme,
      mode,
      prefs,
      hydrated,
      setAppearance: (appearance) => {
        choose({ appearance });
      },
      setFamily: (family) => {
        choose({ family, appearance: appearanceOfFamily(family) });
      },
    };
  }, [preferences, mode, prefs, hydrated]);

  return (
    <Context value={value}>
      <InForce value={value.theme}>{children}</InForce>
    </Context>
  );
}

export const useThemeContext = (): ThemeContext => useContext(Context);

export const useTheme = (): Theme => useContext(InForce);
