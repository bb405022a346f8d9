import { Drawing, formulasStandInText } from '../../platform/drawings';
import { useTheme } from '../../theme/AppThemeProvider';

/** Whether it can stand among the words. What may be wider than the page has a line of its own, which can be moved aside. */
export const standsInText = (text: string): boolean => formulasStandInText && /^\$(?!\$)(?!.*\\begin\b).{1,80}$/.test(text);

/** `text` with the dollar signs that say where it stands: two for a line of its own. */
export function MathView({ text }: { readonly text: string }) {
  const { colors } = useTheme();
  const signs = text.startsWith('$$') ? 2 : 1;
  return <Drawing kind={signs === 2 ? 'display' : 'formula'} source={text.slice(signs, -signs).trim()} color={colors.text1} />;
}
