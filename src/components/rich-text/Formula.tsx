import { Drawing } from '../../platform/drawings';
import { useTheme } from '../../theme/AppThemeProvider';

/** `text` with the dollar signs that say where it stands: two for a line of its own. */
export function Formula({ text }: { readonly text: string }) {
  const { colors } = useTheme();
  const signs = text.startsWith('$$') ? 2 : 1;
  return <Drawing kind={signs === 2 ? 'display' : 'formula'} source={text.slice(signs, -signs).trim()} color={colors.text1} />;
}
