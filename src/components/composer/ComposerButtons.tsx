import { LinearGradient } from 'expo-linear-gradient';
import { StyleSheet, View } from 'react-native';
import { useTheme } from '../../theme/AppThemeProvider';
import { makeStyles } from '../../theme/make-styles';
import { Icon } from '../ui/Icon';
import { Pressable } from '../ui/Pressable';
import { Spinner } from '../ui/Spinner';
import { keepFocus } from './keep-focus';
import { composerTexts as texts } from './texts';

interface SendButtonProps {
  readonly label: string;
  readonly enabled: boolean;
  readonly sending: boolean;
  readonly onPress: () => void;
}

/** The round place beside the box. It never moves; only what stands in it changes. */
export function SendButton({ label, enabled, sending, onPress }: SendButtonProps) {
  const styles = useStyles();
  const { colors, ctaGradient } = useTheme();
  return (
    <Pressable
      {...keepFocus}
      role="button"
      aria-label={label}
      aria-disabled={!enabled}
      aria-busy={sending}
      disabled={!enabled}
      onPress={onPress}
      style={styles.send}
    >
      {enabled && <LinearGradient colors={ctaGradient} start={{ x: 0, y: 0 }} end={{ x: 1, y: 1 }} style={StyleSheet.absoluteFill} />}
      <View>{sending ? <Spinner /> : <Icon name="arrow-up" size={24} color={enabled ? '#FFFFFF' : colors.text3} />}</View>
    </Pressable>
  );
}

/** Lies in the lower right corner of the box while Orvo works. */
export function StopButton({ disabled, onPress }: { readonly disabled: boolean; readonly onPress: () => void }) {
  const styles = useStyles();
  return (
    <Pressable
      {...keepFocus}
      role="button"
      aria-label={texts.stop}
      aria-disabled={disabled}
      disabled={disabled}
      onPress={onPress}
      style={[styles.stopTarget, disabled && styles.resting]}
    >
      <View style={styles.stop}>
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
    <Pressable role="button" aria-label={label} aria-disabled={disabled} disabled={disabled} onPress={onPress} style={styles.switch}>
      <View style={[styles.sign, lit && styles.lit]}>
        <Icon name={icon} size={22} color={disabled ? colors.text3 : lit ? colors.accentBright : colors.text2} />
      </View>
    </Pressable>
  );
}

const useStyles = makeStyles(({ colors, size }) => ({
  send: {
    width: size.inputPill,
    height: size.inputPill,
    borderRadius: size.inputPill / 2,
    alignItems: 'center',
    justifyContent: 'center',
    backgroundColor: colors.inputFill,
    overflow: 'hidden',
  },
  resting: { opacity: 0.6 },
  stopTarget: { width: size.touchMin, height: size.touchMin, margin: 3, marginLeft: -11, alignItems: 'center', justifyContent: 'center' },
  stop: { width: 36, height: 36, borderRadius: 18, alignItems: 'center', justifyContent: 'center', backgroundColor: colors.inputFillFocus },
  switch: { width: size.touchMin, height: size.touchMin, margin: 3, marginLeft: 0, alignItems: 'center', justifyContent: 'center' },
  sign: { width: 36, height: 36, borderRadius: 18, alignItems: 'center', justifyContent: 'center' },
  lit: { backgroundColor: colors.accentSoft },
  square: { width: 11, height: 11, borderRadius: 2, backgroundColor: colors.text1 },
}));
