import type { ReactNode } from 'react';
import { View, type StyleProp, type ViewStyle } from 'react-native';
import { makeStyles } from '../../theme/make-styles';
import { Spoken } from './Spoken';

interface SpeechBubbleProps {
  readonly isOwn: boolean;
  /** Whose words these are, where only their place tells it. */
  readonly by?: string | undefined;
  readonly style?: StyleProp<ViewStyle>;
  readonly children: ReactNode;
}

/** What a person has written; its sharp corner points to them. */
export function SpeechBubble({ isOwn, by, style, children }: SpeechBubbleProps) {
  const styles = useStyles();
  return (
    <View style={[styles.bubble, isOwn && styles.own, style]}>
      {by !== undefined && <Spoken role="heading">{by}</Spoken>}
      {children}
    </View>
  );
}

const useStyles = makeStyles(({ panel, radius, ownLetter }) => ({
  bubble: { ...panel, maxWidth: '100%', paddingVertical: 8, paddingHorizontal: 13, borderRadius: radius.bubble, borderBottomLeftRadius: 5 },
  own: {
    borderBottomLeftRadius: radius.bubble,
    borderBottomRightRadius: 5,
    borderColor: 'transparent',
    backgroundColor: ownLetter.ground,
  },
}));
