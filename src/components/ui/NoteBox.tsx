import type { ReactNode } from 'react';
import { View, type ViewProps } from 'react-native';
import { useTheme } from '../../theme/AppThemeProvider';
import { makeStyles } from '../../theme/make-styles';
import { Icon } from './Icon';
import { Text } from './Text';

interface NoteBoxProps extends Pick<ViewProps, 'role'> {
  readonly kind: 'ok' | 'error' | 'notice';
  readonly text: string;
  /** What that means, in quieter words. */
  readonly hint?: string;
  /** The way on: a button. */
  readonly children?: ReactNode;
}

const icons = { ok: 'check-circle', error: 'alert-circle', notice: 'clock' } as const;
const tones = { ok: 'ok', error: 'danger', notice: 'quiet' } as const;

/** One thing to know about what the user has just done, in a box of its colour. */
export function NoteBox({ kind, text, hint, children, role }: NoteBoxProps) {
  const styles = useStyles();
  const { colors, ink } = useTheme();
  const color = { ok: ink.ok, error: ink.danger, notice: colors.text2 }[kind];
  return (
    <View
      role={role}
      {...(role === 'alert' && { 'aria-live': 'assertive' })}
      style={[styles.box, styles[kind], hint !== undefined && styles.tall]}
    >
      <Icon name={icons[kind]} size={16} color={color} />
      <View style={styles.words}>
        <Text variant="caption" tone={tones[kind]}>
          {text}
        </Text>
        {hint !== undefined && (
          <Text variant="caption" tone="quiet">
            {hint}
          </Text>
        )}
      </View>
      {children}
    </View>
  );
}

const useStyles = makeStyles(({ colors, spacing, radius }) => ({
  box: {
    flexDirection: 'row',
    // With large text the button goes below.
    flexWrap: 'wrap',
    alignItems: 'center',
    justifyContent: 'flex-end',
    gap: spacing.sm,
    paddingHorizontal: spacing.md,
    paddingVertical: spacing.sm,
    borderRadius: radius.sm,
  },
  tall: { alignItems: 'flex-start' },
  ok: { backgroundColor: colors.okSoft },
  error: { backgroundColor: colors.dangerSoft },
  notice: { backgroundColor: colors.inputFill },
  words: { flexGrow: 1, flexShrink: 1, flexBasis: 80, gap: spacing.xs },
}));
