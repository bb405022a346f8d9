import { LinearGradient } from 'expo-linear-gradient';
import type { ReactNode } from 'react';
import { StyleSheet, View } from 'react-native';
import { useTheme } from '../../theme/AppThemeProvider';
import { makeStyles } from '../../theme/make-styles';

interface OwnBubbleProps {
  /** "pale": on its way; "grey": it waits at the computer. */
  readonly ground?: 'full' | 'pale' | 'grey';
  readonly children: ReactNode;
  /** Below the bubble, with its distance. */
  readonly caption: ReactNode;
}

const start = { x: 0, y: 0 };
const end = { x: 1, y: 1 };

/** The user's own words, at the right. */
export function OwnBubble({ ground = 'full', children, caption }: OwnBubbleProps) {
  const styles = useStyles();
  const { bubbleGradient } = useTheme();
  return (
    <View style={styles.row}>
      <View style={[styles.bubble, ground === 'grey' && styles.grey]}>
        {ground !== 'grey' && (
          <LinearGradient
            colors={bubbleGradient}
            start={start}
            end={end}
            style={[StyleSheet.absoluteFill, ground === 'pale' && styles.pale]}
          />
        )}
        {children}
      </View>
      {caption}
    </View>
  );
}

const useStyles = makeStyles(({ colors, radius }) => ({
  row: { alignItems: 'flex-end' },
  bubble: {
    maxWidth: '88%',
    gap: 6,
    paddingVertical: 10,
    paddingHorizontal: 14,
    borderRadius: radius.bubble,
    borderBottomRightRadius: 5,
    overflow: 'hidden',
  },
  grey: { backgroundColor: colors.bgPanel2 },
  pale: { opacity: 0.55 },
}));
