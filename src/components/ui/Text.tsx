import type { ReactNode } from 'react';
import { Platform, Text as NativeText, type TextProps as NativeTextProps } from 'react-native';
import { breakable } from '../../../lib/breakable';
import { firstUnits } from '../../../lib/cut-text';
import { makeStyles } from '../../theme/make-styles';

type TextVariant = 'tiny' | 'caption' | 'line' | 'label' | 'body' | 'reading' | 'title' | 'heading' | 'hero';
export type TextTone = 'plain' | 'quiet' | 'faint' | 'accent' | 'ok' | 'warn' | 'danger' | 'onAccent';

interface TextProps extends NativeTextProps {
  /** What the text is for; size and weight follow. Default: "body". */
  readonly variant?: TextVariant;
  readonly tone?: TextTone;
  /** In a bar letters grow with the user's, but only so far: the room belongs to what is read. */
  readonly inBar?: boolean;
}

const LARGEST_IN_BARS = 1.5;

/** The library's text does not tell Android that its words are to be read out when they come or change; its views do. */
const spokenOnAndroid = ({ role, 'aria-live': live = role === 'alert' ? 'assertive' : undefined }: NativeTextProps) =>
  live !== undefined && live !== 'off' && Platform.OS === 'android' && { accessibilityLiveRegion: live };

/** More letters than any line shows. The rest is cut off: measuring all of an endless text would hold up the page. */
const LINE = 1000;

const inSight = (piece: ReactNode, lines: number | undefined): ReactNode =>
  typeof piece === 'string' ? breakable(lines ? firstUnits(piece, lines * LINE) : piece) : piece;

export function Text({ variant = 'body', tone = 'plain', inBar = false, style, children, ...rest }: TextProps) {
  const styles = useStyles();
  const { numberOfLines } = rest;
  return (
    <NativeText
      {...(inBar && { maxFontSizeMultiplier: LARGEST_IN_BARS })}
      {...rest}
      {...spokenOnAndroid(rest)}
      style={[styles[variant], styles[tone], style]}
    >
      {Array.isArray(children) ? children.map((piece: ReactNode) => inSight(piece, numberOfLines)) : inSight(children, numberOfLines)}
    </NativeText>
  );
}

const useStyles = makeStyles(({ colors, ink, fontSize }) => ({
  tiny: { fontSize: 11, lineHeight: 15 },
  caption: { fontSize: fontSize.sm, lineHeight: 17 },
  line: { fontSize: fontSize.md, lineHeight: 19 },
  label: { fontSize: fontSize.md, lineHeight: 19, fontWeight: '600' },
  body: { fontSize: fontSize.base, lineHeight: 21 },
  reading: { fontSize: fontSize.lg, lineHeight: 23 },
  title: { fontSize: fontSize.xl, lineHeight: 24, fontWeight: '600' },
  heading: { fontSize: 22, lineHeight: 30, fontWeight: '700' },
  hero: { fontSize: fontSize.hero, lineHeight: 36, fontWeight: '700' },
  plain: { color: colors.text1 },
  quiet: { color: colors.text2 },
  faint: { color: ink.faint },
  accent: { color: colors.accentBright },
  ok: { color: ink.ok },
  warn: { color: ink.warn },
  danger: { color: ink.danger },
  onAccent: { color: '#FFFFFF' },
}));
