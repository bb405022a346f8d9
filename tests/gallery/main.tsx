// Shows one specimen at a time: `#<name>` picks it, `?light` draws it in the light palette.
import { createRoot } from 'react-dom/client';
import { SafeAreaProvider } from 'react-native-safe-area-context';
import { AppThemeProvider } from '../../src/theme/AppThemeProvider';
import { DEFAULT_THEME_PREFS, type ThemePreferences } from '../../src/theme/theme-preferences';
import { specimens } from './specimens';

const prefs = { ...DEFAULT_THEME_PREFS, appearance: location.search.includes('light') ? 'light' : 'dark' } as const;
const preferences: ThemePreferences = {
  loadThemePrefs: () => Promise.resolve(prefs),
  saveThemePrefs: (change) => Promise.resolve({ ...prefs, ...change }),
};
const Specimen = specimens[location.hash.slice(1)];
const place = document.getElementById('root');
if (place !== null && Specimen !== undefined) {
  createRoot(place).render(
    <SafeAreaProvider>
      <AppThemeProvider preferences={preferences}>
        <Specimen />
      </AppThemeProvider>
    </SafeAreaProvider>,
  );
}
