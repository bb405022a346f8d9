import { StyleSheet } from 'react-native';
import { useTheme } from './AppThemeProvider';
import type { Theme } from './theme';

/**
 * Styles that follow the theme: `const useStyles = makeStyles(({ colors, spacing }) => ({ … }))` closes a component's file.
 * They are made once per palette, however many components use them.
 */
export function makeStyles<Styles extends StyleSheet.NamedStyles<Styles>>(
  create: (theme: Theme) => Styles & StyleSheet.NamedStyles<Styles>,
): () => Styles {
  const made = new Map<Theme, Styles>();
  return function useStyles() {
    const theme = useTheme();
    let styles = made.get(theme);
    if (styles === undefined) {
      styles = StyleSheet.create<Styles>(create(theme));
      made.set(theme, styles);
    }
    return styles;
  };
}
