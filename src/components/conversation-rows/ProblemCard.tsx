import type { ReactNode } from 'react';
import { View } from 'react-native';
import { makeStyles } from '../../theme/make-styles';
import { Icon } from '../ui/Icon';
import type { IconName } from '../ui/icon-shapes';
import { Text, type TextTone } from '../ui/Text';
import { EndTag } from './RowPlates';
import { useToneColor } from './use-tone-color';

interface ProblemCardProps {
  readonly icon: IconName;
  readonly tone: TextTone;
  readonly title: string;
  /** The technical name. */
  readonly tag: string;
  /** Read out as soon as it appears. */
  readonly alert?: boolean;
  readonly children?: ReactNode;
}

/** Something went wrong, or cannot be shown: what, one sentence, and at most one way on. */
export function ProblemCard({ icon, tone, title, tag, alert = true, children }: ProblemCardProps) {
  const styles = useStyles();
  return (
    <View {...(alert ? { role: 'alert' as const } : {})} style={styles.card}>
      <View style={styles.head}>
        <Icon name={icon} size={16} color={useToneColor(tone)} />
        <View style={styles.names}>
          <Text variant="label" tone={alert ? tone : 'plain'} style={styles.title}>
            {title}
          </Text>
          <EndTag mono>{tag}</EndTag>
        </View>
      </View>
      {children}
    </View>
  );
}

const useStyles = makeStyles(({ colors, radius, spacing }) => ({
  card: { gap: spacing.sm, paddingVertical: spacing.md, paddingHorizontal: 14, borderRadius: radius.lg, backgroundColor: colors.bgPanel },
  head: { flexDirection: 'row', alignItems: 'center', gap: 9 },
  // In large type the technical name goes below the title.
  names: { flex: 1, flexDirection: 'row', flexWrap: 'wrap', alignItems: 'center', columnGap: 9, rowGap: spacing.xs },
  title: { flexGrow: 1 },
}));
