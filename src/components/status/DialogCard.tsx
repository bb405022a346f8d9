import type { ReactNode } from 'react';
import { StyleSheet, View, type StyleProp, type ViewStyle } from 'react-native';
import { makeStyles } from '../../theme/make-styles';
import { useKeyboardDock } from '../shell/use-keyboard-dock';
import { Appearing, Dimming } from '../ui/motion/appearing';
import { Pressable } from '../ui/Pressable';

interface DialogCardProps {
  readonly role?: 'dialog' | 'alertdialog';
  readonly label: string;
  /** A tap beside the card. Without a name only touches find it. */
  readonly beside?: { readonly label?: string; readonly onPress: () => void };
  /** Whoever opens it wants to write at once: the focus goes to its first field, not to the card. */
  readonly forWriting?: boolean;
  readonly style?: StyleProp<ViewStyle>;
  readonly children: ReactNode;
}

/** A few words or one question, in the middle of the room that the keyboard leaves. The modal around it is the caller's, and does not move. */
export function DialogCard({ role = 'dialog', label, beside, forWriting = false, style, children }: DialogCardProps) {
  const styles = useStyles();
  const { host, onLayout, keyboardBottom } = useKeyboardDock(0);
  return (
    <View ref={host} onLayout={onLayout} style={[styles.window, { paddingBottom: keyboardBottom + EDGE }]}>
      <Dimming style={styles.ground} />
      <Appearing style={styles.place}>
        <View role={role} aria-modal aria-label={label} {...(!forWriting && { tabIndex: -1 })} style={[styles.card, style]}>
          {children}
        </View>
      </Appearing>
      {beside !== undefined && (
        <Pressable
          {...(beside.label === undefined ? { accessible: false, 'aria-hidden': true, tabIndex: -1 } : { role: 'button' })}
          aria-label={beside.label}
          onPress={beside.onPress}
          style={StyleSheet.absoluteFill}
        />
      )}
    </View>
  );
}

const EDGE = 20;

const useStyles = makeStyles(({ colors, spacing, radius }) => ({
  window: { flex: 1, alignItems: 'center', justifyContent: 'center', padding: EDGE },
  ground: { ...StyleSheet.absoluteFill, backgroundColor: colors.overlay },
  place: { zIndex: 1, flexShrink: 1, width: '100%', maxWidth: 334 },
  card: {
    outlineWidth: 0,
    flexShrink: 1,
    gap: spacing.lg,
    padding: spacing.xl,
    borderRadius: radius.sheet,
    borderWidth: 1,
    borderColor: colors.hairline,
    backgroundColor: colors.bgElevated,
  },
}));
