import type { ReactNode } from 'react';
import { View } from 'react-native';
import { makeStyles } from '../../theme/make-styles';
import { IconButton } from './IconButton';
import { Text } from './Text';

/** A screen's own bar: the way back and where one is. */
export function TopBar({
  title,
  back,
  centred = false,
  end,
}: {
  readonly title: string;
  readonly back: { readonly label: string; readonly onPress: () => void };
  /** For a page that one goes through from step to step. */
  readonly centred?: boolean;
  /** Opposite the way back. */
  readonly end?: ReactNode;
}) {
  const styles = useStyles();
  return (
    <View style={styles.bar}>
      <IconButton icon={centred ? 'chevron-left' : 'arrow-left'} {...back} style={styles.back} />
      <Text variant="title" role="heading" numberOfLines={1} inBar style={[styles.title, centred && styles.centred]}>
        {title}
      </Text>
      {end}
    </View>
  );
}

const useStyles = makeStyles(({ spacing, size, noticeRoom }) => ({
  bar: { minHeight: size.touchMin, marginTop: noticeRoom, flexDirection: 'row', alignItems: 'center', gap: spacing.xs },
  // The arrow itself lines up with the text below; its touch area reaches past the margin.
  back: { marginLeft: -10 },
  title: { flex: 1 },
  // As far from the right edge as from the arrow.
  centred: { textAlign: 'center', marginRight: size.touchMin - 6 },
}));
