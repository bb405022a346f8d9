import type { ReactNode } from 'react';
import { View } from 'react-native';
import { makeStyles } from '../../theme/make-styles';
import { StatusDot, type DotTone } from '../ui/StatusDot';
import { Text } from '../ui/Text';

interface EntryCardProps {
  readonly name: string;
  readonly dot?: DotTone;
  /** It is not in use. */
  readonly pale?: boolean;
  /** Right after the name. */
  readonly tag?: ReactNode;
  /** At the end of the first line; below the name when there is no room for both. */
  readonly end?: ReactNode;
  readonly children?: ReactNode;
}

/** An account or a key at a provider. */
export function EntryCard({ name, dot = 'quiet', pale = false, tag, end, children }: EntryCardProps) {
  const styles = useStyles();
  return (
    <View role="group" aria-label={name} style={styles.card}>
      <View style={styles.head}>
        <View style={styles.name}>
          <StatusDot tone={dot} />
          <Text variant="reading" tone={pale ? 'quiet' : 'plain'} style={[styles.words, !pale && styles.strong]}>
            {name}
          </Text>
          {tag}
        </View>
        {end}
      </View>
      {children}
    </View>
  );
}

const useStyles = makeStyles(({ colors, spacing, radius }) => ({
  card: {
    gap: spacing.sm,
    paddingHorizontal: 14,
    paddingVertical: spacing.md,
    borderRadius: radius.lg,
    borderWidth: 1,
    borderColor: colors.hairline,
    backgroundColor: colors.bgElevated,
  },
  head: { flexDirection: 'row', flexWrap: 'wrap', alignItems: 'center', justifyContent: 'space-between', columnGap: spacing.sm },
  name: { flexShrink: 1, minWidth: 0, flexDirection: 'row', alignItems: 'center', gap: spacing.sm },
  words: { flexShrink: 1, minWidth: 0 },
  strong: { fontWeight: '600' },
}));
