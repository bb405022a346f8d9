import type { ReactNode } from 'react';
import { View } from 'react-native';
import { useTheme } from '../../theme/AppThemeProvider';
import { makeStyles } from '../../theme/make-styles';
import { Chevron } from '../ui/Chevron';
import { Fold } from '../ui/Fold';
import { Pressable } from '../ui/Pressable';
import { Text } from '../ui/Text';
import { LetterTile } from './LetterTile';

interface ProviderFoldProps {
  /** Whose it is. */
  readonly provider: string;
  readonly title: string;
  readonly spoken: string;
  /** What is known of the content. */
  readonly tags: ReactNode;
  /** The one of them that counts now. */
  readonly current: ReactNode;
  readonly open: boolean;
  readonly onFold: () => void;
  readonly children: ReactNode;
}

/** A row of a group that opens to what it holds. */
export function ProviderFold({ provider, title, spoken, tags, current, open, onFold, children }: ProviderFoldProps) {
  const styles = useStyles();
  const { colors } = useTheme();
  return (
    <View style={styles.fold}>
      <Pressable role="button" aria-label={spoken} aria-expanded={open} onPress={onFold} style={styles.head}>
        <View style={styles.column}>
          <Chevron open={open} size={18} color={colors.text3} />
        </View>
        <View style={styles.title}>
          <LetterTile small name={provider} />
          <Text>{title}</Text>
          {tags}
        </View>
        <View style={styles.current}>{current}</View>
      </Pressable>
      <Fold open={open} style={styles.body}>
        {children}
      </Fold>
    </View>
  );
}

const useStyles = makeStyles(({ colors, spacing }) => ({
  fold: { borderTopWidth: 1, borderTopColor: colors.hairline },
  head: { minHeight: 52, flexDirection: 'row', alignItems: 'center', gap: spacing.md, paddingHorizontal: spacing.lg },
  // As wide as the signs of other rows.
  column: { width: 34, alignItems: 'center' },
  title: { flexShrink: 1, flexDirection: 'row', flexWrap: 'wrap', alignItems: 'center', gap: spacing.sm, paddingVertical: spacing.sm },
  // Gives way first.
  current: { flex: 1, minWidth: 0, alignItems: 'flex-end' },
  body: { gap: spacing.sm, paddingHorizontal: spacing.md, paddingBottom: spacing.lg - 2 },
}));
