// Shows one specimen at a time: `#<name>` picks it, `?light` draws it in the light palette.
import { createRoot } from 'react-dom/client';
import { SafeAreaProvider } from 'react-native-safe-area-context';
import { AppThemeProvider } from '../../src/theme/AppThemeProvider';
import { createThemeChoice } from '../../src/theme/theme-choice';
import { DEFAULT_THEME_PREFS } from '../../src/theme/theme-preferences';
import { SampleCore } from '../screens/sample-core';
import { createSampleStore } from '../screens/sample-store';
import { specimens } from './specimens';

/**
 * The word may stand anywhere in the query string, and an address without it gives the dark
 * palette, so `?dark` and no query at all draw the same.
 */
const prefs = { ...DEFAULT_THEME_PREFS, appearance: location.search.includes('light') ? 'light' : 'dark' } as const;
/**
 * Nothing is stored: a save answers with the change merged in, while `prefs` stays as it was, so a
 * reload follows the address again.
 */
const choice = createThemeChoice({
  loadThemePrefs: () => Promise.resolve(prefs),
  saveThemePrefs: (change) => Promise.resolve({ ...prefs, ...change }),
});

function Contents() {
  return (
    <ul style={{ font: '18px/2 sans-serif' }}>
      {Object.keys(specimens).map((name) => (
        <li key={name}>
          <a href={`?dark#${name}`}>{name}</a> <a href={`?light#${name}`}>(light)</a>
        </li>
      ))}
    </ul>
  );
}

/**
 * Read once, as the page loads. `#rows` becomes `rows`; an empty hash or a name without an entry
 * finds nothing and falls back to the list of links.
 */
const Specimen = specimens[location.hash.slice(1)] ?? Contents;
const place = document.getElementById('root');
if (place !== null) {
  createRoot(place).render(
    <SafeAreaProvider>
      <AppThemeProvider choice={choice}>
        <SampleCore store={createSampleStore()}>
          <Specimen />
        </SampleCore>
      </AppThemeProvider>
    </SafeAreaProvider>,
  );
}
