import { LinearGradient } from 'expo-linear-gradient';
import { StyleSheet, View } from 'react-native';
import { useTheme } from '../../theme/AppThemeProvider';
import { makeStyles } from '../../theme/make-styles';
import { Icon } from '../ui/Icon';
import { Pressable } from '../ui/Pressable';
import { Spinner } from '../ui/Spinner';
import { Text } from '../ui/Text';
import { backToInput, keepFocus } from '../ui/touch/keep-focus';
import { attachTexts, composerTexts as texts } from './texts';

interface SendButtonProps {
  readonly label: string;
  readonly enabled: boolean;
  readonly sending: boolean;
  /** Within the box, while nobody writes. */
  readonly small?: boolean;
  /** Stands in its place while it sends; default: a spinner. */
  readonly sendingText?: string;
  readonly onPress: () => void;
}

export function SendButton({ label, enabled, sending, small = false, sendingText, onPress }: SendButtonProps) {
  const styles = useStyles();
  const { colors, ctaGradient } = useTheme();
  return (
    <Pressable
      {...keepFocus}
      role="button"
      aria-label={label}
      aria-busy={sending}
      disabled={!enabled}
      onPress={(event) => {
        onPress();
        backToInput(event);
      }}
      style={small ? styles.stopTarget : styles.side}
    >
      <View style={[styles.send, small && styles.small]}>
        {enabled && <LinearGradient colors={ctaGradient} start={{ x: 0, y: 0 }} end={{ x: 1, y: 1 }} style={StyleSheet.absoluteFill} />}
        <View>
          {sending && sendingText !== undefined ? (
            <Text variant="caption" tone="quiet" inBar>
              {sendingText}
            </Text>
          ) : sending ? (
            <Spinner size={small ? 18 : 'small'} />
          ) : (
            <Icon name="arrow-up" size={small ? 20 : 24} color={enabled ? '#FFFFFF' : colors.text3} />
          )}
        </View>
      </View>
    </Pressable>
  );
}

interface AddButtonProps {
  /** What was picked is not in the box yet. */
  readonly busy: boolean;
  readonly disabled: boolean;
  readonly onPress: () => void;
}

/** Stands beside the box while nobody writes, in the place of the button that sends. */
export function AddButton({ busy, disabled, onPress }: AddButtonProps) {
  const styles = useStyles();
  const { colors } = useTheme();
  return (
    <Pressable
      role="button"
      aria-label={attachTexts.open}
      aria-busy={busy}
      // A new choice would end the one before.
      disabled={disabled || busy}
      onPress={onPress}
      style={[styles.side, styles.add, disabled && styles.resting]}
    >
      {busy ? <Spinner /> : <Icon name="plus" size={24} color={colors.text1} />}
    </Pressable>
  );
}

interface StopButtonProps {
  /** It was pressed already; the next press stops what would follow. */
  readonly busy: boolean;
  readonly disabled: boolean;
  readonly onPress: () => void;
}

/** Lies in the lower right corner of the box while Orvo works. */
export function StopButton({ busy, disabled, onPress }: StopButtonProps) {
  const styles = useStyles();
  return (
    <Pressable
      {...keepFocus}
      role="button"
      aria-label={texts.stop}
      aria-busy={busy}
      disabled={disabled}
      onPress={onPress}
      style={[styles.stopTarget, disabled && styles.resting]}
    >
      <View style={styles.stop}>
        {busy && (
          <View style={styles.ring}>
            <Spinner size={36} />
          </View>
        )}
        <View style={styles.square} />
      </View>
    </Pressable>
  );
}

interface VoiceSwitchProps {
  readonly icon: 'mic' | 'keyboard';
  readonly label: string;
  /** Something waits behind it. */
  readonly lit?: boolean;
  readonly disabled: boolean;
  readonly onPress: () => void;
}

/** Between speaking and writing; in both its place is the lower right corner of the box. */
export function VoiceSwitch({ icon, label, lit = false, disabled, onPress }: VoiceSwitchProps) {
  const styles = useStyles();
  const { colors } = useTheme();
  return (
    <Pressable role="button" aria-label={label} disabled={disabled} onPress={onPress} style={styles.switch}>
      <View style={[styles.sign, lit && styles.lit]}>
        <Icon name={icon} size={22} color={disabled ? colors.text3 : lit ? colors.accentBright : colors.text2} />
      </View>
    </Pressable>
  );
}

const useStyles = makeStyles(({ colors, size }) => ({
  // The round place beside the box never moves; only what stands in it changes.
  side: { width: size.inputPill, height: size.inputPill, borderRadius: size.inputPill / 2, alignItems: 'center', justifyContent: 'center' },
  add: { borderWidth: 1, borderColor: colors.hairlineStrong, backgroundColor: colors.bgPanel },
  send: {
    width: size.inputPill,
    height: size.inputPill,
    borderRadius: size.inputPill / 2,
    alignItems: 'center',
    justifyContent: 'center',
    backgroundColor: colors.inputFill,
    overflow: 'hidden',
  },
  small: { width: 36, height: 36, borderRadius: 18 },
  resting: { opacity: 0.6 },
  stopTarget: { width: size.touchMin, height: size.touchMin, margin: 3, marginLeft: -11, alignItems: 'center', justifyContent: 'center' },
  stop: { width: 36, height: 36, borderRadius: 18, alignItems: 'center', justifyContent: 'center', backgroundColor: colors.inputFillFocus },
  ring: { position: 'absolute' },
  switch: { width: size.touchMin, height: size.touchMin, margin: 3, marginLeft: 0, alignItems: 'center', justifyContent: 'center' },
  sign: { width: 36, height: 36, borderRadius: 18, alignItems: 'center', justifyContent: 'center' },
  lit: { backgroundColor: colors.accentSoft },
  square: { width: 11, height: 11, borderRadius: 2, backgroundColor: colors.text1 },
}));
