import { useState, type ReactNode } from 'react';
import { ScrollView, StyleSheet, View } from 'react-native';
import { useSafeAreaInsets } from 'react-native-safe-area-context';
import { makeStyles } from '../../theme/make-styles';
import { Pressable } from './Pressable';
import { Text } from './Text';

export interface SheetProps {
  readonly title: string;
  /** A tap beside the sheet. Without it the sheet fills the screen and only its own controls end it. */
  readonly dismiss?: { readonly label: string; readonly onPress: () => void };
  /** What stands over a sheet that fills the screen, when that leaves enough room. */
  readonly above?: ReactNode;
  readonly children: ReactNode;
}

const LEAST_ROOM = 190;

/** What stands at the bottom of the screen, under the thumb, in front of what it belongs to. The modal around it is the caller's. */
export function Sheet({ title, dismiss, above, children }: SheetProps) {
  const styles = useStyles();
  const { bottom, top } = useSafeAreaInsets();
  const [room, setRoom] = useState(0);
  return (
    <View style={[styles.window, dismiss === undefined ? styles.opaque : styles.dimmed, { paddingTop: top }]}>
      {dismiss !== undefined && (
        <Pressable role="button" aria-label={dismiss.label} onPress={dismiss.onPress} style={StyleSheet.absoluteFill} />
      )}
      <View
        style={styles.above}
        onLayout={({ nativeEvent }) => {
          setRoom(nativeEvent.layout.height);
        }}
      >
        {room >= LEAST_ROOM && above}
      </View>
      <View style={styles.sheet}>
        <View style={styles.handle} />
        <ScrollView
          keyboardShouldPersistTaps="handled"
          contentContainerStyle={[styles.content, { paddingBottom: Math.max(bottom + 16, 32) }]}
        >
          <Text variant="title" role="heading">
            {title}
          </Text>
          {children}
        </ScrollView>
      </View>
    </View>
  );
}

const useStyles = makeStyles(({ colors, spacing, radius }) => ({
  window: { flex: 1, justifyContent: 'flex-end' },
  opaque: { backgroundColor: colors.bgBase },
  dimmed: { backgroundColor: colors.overlay },
  above: { flex: 1, justifyContent: 'center', overflow: 'hidden', pointerEvents: 'none' },
  sheet: {
    maxHeight: '90%',
    width: '100%',
    maxWidth: 560,
    alignSelf: 'center',
    borderTopLeftRadius: radius.sheet,
    borderTopRightRadius: radius.sheet,
    borderWidth: 1,
    borderBottomWidth: 0,
    borderColor: colors.hairline,
    backgroundColor: colors.bgElevated,
    paddingTop: spacing.sm,
  },
  handle: { width: 36, height: 4, borderRadius: 2, backgroundColor: colors.hairlineStrong, alignSelf: 'center' },
  content: { padding: spacing.xl, paddingTop: spacing.lg, gap: spacing.lg },
}));
