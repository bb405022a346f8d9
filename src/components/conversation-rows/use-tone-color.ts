import { useTheme } from '../../theme/AppThemeProvider';
import type { TextTone } from '../ui/Text';

/** The colour of an icon or an edge beside a text of this tone. */
export function useToneColor(tone: TextTone): string {
  const { colors, ink } = useTheme();
  const all: Readonly<Record<TextTone, string>> = {
    plain: colors.text1,
    quiet: colors.text2,
    faint: ink.faint,
    accent: colors.accentBright,
    ok: ink.ok,
    warn: ink.warn,
    danger: ink.danger,
    onAccent: '#FFFFFF',
  };
  return all[tone];
}
