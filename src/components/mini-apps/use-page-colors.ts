import { useEffect } from 'react';
import type { PageTheme } from '../../features/mini-apps/page-scripts';
import { useThemeContext } from '../../theme/AppThemeProvider';
import type { Theme } from '../../theme/theme';
import { useAppViewPool } from '../shell/app-core';

/** What pages call the colours of the app around them. */
const ORVO_CSS_VAR_MAP = {
  'bg-base': 'bgBase',
  'bg-elevated': 'bgElevated',
  'bg-hover': 'bgPanel2',
  'bg-panel': 'bgPanel',
  'bg-panel2': 'bgPanel2',
  'bg-tab': 'bgTab',
  border: 'hairline',
  'border-strong': 'hairlineStrong',
  text: 'text1',
  'text-dim': 'text2',
  faint: 'text3',
  accent: 'accent',
  'accent-bright': 'accentBright',
  'accent-soft': 'accentSoft',
  'accent-dim': 'accentDeep',
  ok: 'ok',
  'ok-soft': 'okSoft',
  warn: 'warn',
  err: 'danger',
  'err-soft': 'dangerSoft',
  overlay: 'overlay',
  'input-fill': 'inputFill',
  'input-fill-focus': 'inputFillFocus',
} as const satisfies Readonly<Record<string, keyof Theme['colors']>>;

const orvoVarsFromTheme = ({ colors }: Theme): PageTheme['vars'] =>
  Object.fromEntries(Object.entries(ORVO_CSS_VAR_MAP).map(([name, color]) => [`--orvo-${name}`, colors[color]]));

/** An app's page gets them before its first drawing, so they are told before any app opens. */
export function usePageColors(): void {
  const { theme, mode } = useThemeContext();
  const dress = useAppViewPool((pool) => pool.dress);
  useEffect(() => {
    dress({ mode, vars: orvoVarsFromTheme(theme) });
  }, [dress, mode, theme]);
}
