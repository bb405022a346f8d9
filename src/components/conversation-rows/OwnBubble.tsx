import { LinearGradient } from 'expo-linear-gradient';
import { createContext, useContext, useState, type ReactNode } from 'react';
import { StyleSheet, View } from 'react-native';
import { useTheme } from '../../theme/AppThemeProvider';
import { makeStyles } from '../../theme/make-styles';
import { createMotion } from '../ui/motion/create-motion';
import { Spoken } from '../ui/Spoken';
import { HeldMark } from './HeldMark';
import { rowTexts as texts } from './texts';

interface OwnBubbleProps {
  /** "pale": on its way; "grey": it waits at the computer. */
  readonly ground: 'full' | 'pale' | 'grey';
  readonly children: ReactNode;
  /** Below the bubble, with its distance. */
  readonly caption: ReactNode;
}

/** Whether a message was already shown while it was on its way: then its bubble fills with colour, and the line below it closes. */
export const SeenOnItsWay = createContext(false);

const PALE = 0.55;
const Filling = createMotion({ ms: 200, once: true, frames: [{ opacity: PALE }, { opacity: 1 }] });
const start = { x: 0, y: 0 };
const end = { x: 1, y: 1 };

/** The user's own words, at the right. */
export function OwnBubble({ ground, children, caption }: OwnBubbleProps) {
  const styles = useStyles();
  const { bubbleGradient } = useTheme();
  const wasPale = useContext(SeenOnItsWay);
  const [Ground] = useState(() => (wasPale && ground === 'full' ? Filling : View));
  return (
    <View style={styles.row}>
      <View style={[styles.bubble, ground === 'grey' && styles.grey]}>
        {ground !== 'grey' && (
          <Ground style={StyleSheet.absoluteFill}>
            <LinearGradient colors={bubbleGradient} start={start} end={end} style={[styles.fill, ground === 'pale' && styles.pale]} />
          </Ground>
        )}
        <Spoken role="heading">{texts.youSaid}</Spoken>
        {children}
        <HeldMark corner="right" />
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
  fill: { flex: 1 },
  pale: { opacity: PALE },
}));
