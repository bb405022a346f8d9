import { useEffect, useState } from 'react';
import { Animated, Easing, Platform, View, type ViewStyle } from 'react-native';
import { useStore } from 'zustand';
import { useTheme } from '../../../theme/AppThemeProvider';
import { makeStyles } from '../../../theme/make-styles';
import { Pressable } from '../../ui/Pressable';
import { Text } from '../../ui/Text';
import { useIsRoomy } from '../../ui/use-is-roomy';
import { VoiceSwitch } from '../ComposerButtons';
import { voiceTexts as texts } from '../texts';
import type { Voice } from './create-voice-controller';

interface VoiceLineProps {
  readonly voice: Voice;
  readonly disabled: boolean;
  /** What was said can be read behind the keyboard. */
  readonly hasText: boolean;
  readonly held: boolean;
  readonly onHold: (held: boolean) => void;
  readonly onKeyboard: () => void;
}

/** The composer's box while one speaks: all of it is held down, and lets nothing go when the finger slides off. */
export function VoiceLine({ voice, disabled, hasText, held, onHold, onKeyboard }: VoiceLineProps) {
  const styles = useStyles();
  const phase = useStore(voice.store, (state) => state.phase);
  const isRoomy = useIsRoomy();
  const lit = held || phase === 'recording';
  const rests = disabled || phase === 'transcribing';
  const caption = lit ? texts.letGo : phase === 'transcribing' ? texts.transcribing : texts.hold;
  return (
    <View style={styles.line}>
      <Pressable
        role="button"
        aria-label={texts.holdLabel}
        disabled={rests && !lit}
        cancelable={false}
        pressRetentionOffset={ANYWHERE}
        onPressIn={() => {
          onHold(true);
          void voice.begin();
        }}
        onPressOut={() => {
          onHold(false);
          voice.end();
        }}
        // A browser would end the press with a menu.
        onLongPress={() => undefined}
        style={() => [styles.bar, !isRoomy && styles.narrow, disabled && styles.resting]}
      >
        {isRoomy && <Levels voice={voice} lit={lit} />}
        <Text tone={lit ? 'accent' : phase === 'transcribing' ? 'faint' : 'plain'} numberOfLines={2} style={styles.caption}>
          {caption}
        </Text>
      </Pressable>
      <VoiceSwitch icon="keyboard" label={texts.toKeyboard} lit={hasText && !lit} disabled={disabled} onPress={onKeyboard} />
    </View>
  );
}

const ANYWHERE = { top: 3000, bottom: 3000, left: 3000, right: 3000 };

const WEIGHTS = [0.4, 0.7, 1, 0.7, 0.4];
const HIGHEST = 20;

function Levels({ voice, lit }: { readonly voice: Voice; readonly lit: boolean }) {
  const styles = useStyles();
  const { colors } = useTheme();
  const level = useStore(voice.store, (state) => state.level);
  const [shown] = useState(() => new Animated.Value(0));
  useEffect(() => {
    Animated.timing(shown, {
      toValue: lit ? level : 0,
      duration: 100,
      easing: Easing.linear,
      useNativeDriver: Platform.OS !== 'web',
    }).start();
  }, [shown, level, lit]);
  return (
    <View style={styles.levels}>
      {WEIGHTS.map((weight, place) => {
        const heights = [0.35, 1.35].map((strength) => (4 + 12 * weight * strength) / HIGHEST);
        const scaleY = shown.interpolate({ inputRange: [0, 1], outputRange: heights });
        const color = { backgroundColor: lit ? colors.accentBright : colors.text3 };
        return <Animated.View key={place} style={[styles.level, color, { transform: [{ scaleY }] }]} />;
      })}
    </View>
  );
}

const useStyles = makeStyles(({ size, spacing }) => ({
  line: { flexDirection: 'row', alignItems: 'center' },
  bar: {
    flex: 1,
    minHeight: size.inputPill - 2,
    // As wide as the sign at the other end, so that the words stand in the middle of the box.
    paddingLeft: size.touchMin + 3,
    flexDirection: 'row',
    alignItems: 'center',
    justifyContent: 'center',
    gap: spacing.sm,
    // Neither scrolling nor selecting begins under the finger.
    ...({ touchAction: 'none', userSelect: 'none' } as ViewStyle),
  },
  narrow: { paddingLeft: spacing.lg },
  resting: { opacity: 0.45 },
  caption: { flexShrink: 1, fontSize: 16, lineHeight: 22, fontWeight: '600' },
  levels: { height: HIGHEST + 2, flexDirection: 'row', alignItems: 'center', gap: 3 },
  level: { width: 3, height: HIGHEST, borderRadius: 1.5 },
}));
