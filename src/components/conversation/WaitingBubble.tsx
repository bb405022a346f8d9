import { View } from 'react-native';
import { makeStyles } from '../../theme/make-styles';
import { createMotion } from '../ui/motion/create-motion';
import { conversationTexts as texts } from './texts';

const Breathing = createMotion({ ms: 2400, frames: [{ opacity: 1 }, { opacity: 0.6 }, { opacity: 1 }] });

/** Stands where the first answer will, while the rows are being fetched. */
export function WaitingBubble() {
  const styles = useStyles();
  return (
    <View accessible role="status" aria-label={texts.waiting} style={styles.bubble}>
      {(['72%', '94%', '48%'] as const).map((width) => (
        <Breathing key={width} style={[styles.line, { width }]} />
      ))}
    </View>
  );
}

const useStyles = makeStyles(({ colors, radius, spacing }) => ({
  bubble: {
    width: 230,
    maxWidth: '100%',
    gap: 11,
    marginTop: 14,
    marginHorizontal: spacing.md,
    paddingVertical: spacing.lg,
    paddingHorizontal: 14,
    borderRadius: radius.bubble,
    borderBottomLeftRadius: 5,
    backgroundColor: colors.bgPanel,
  },
  line: { height: 9, borderRadius: 5, backgroundColor: colors.hairlineStrong },
}));
