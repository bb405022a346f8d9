import { useSyncExternalStore } from 'react';
import { Modal, Pressable, ScrollView, StyleSheet, Text, View } from 'react-native';
import { useBackButton } from '../back-button';
import { dialogs as appDialogs } from './index';
import type { Dialogs } from './create-dialogs';
import type { DialogButton } from './port';

export interface DialogColors {
  readonly overlay: string;
  readonly bgElevated: string;
  readonly bgPanel: string;
  readonly hairline: string;
  readonly text1: string;
  readonly text2: string;
  readonly accentBright: string;
  readonly danger: string;
}

const defaultButtons: readonly DialogButton[] = [{ text: '好' }];

/** Shows the waiting dialogs, one after another, above everything else. The root layout mounts it once. */
export function DialogHost({ colors, dialogs = appDialogs }: { readonly colors: DialogColors; readonly dialogs?: Dialogs }) {
  const request = useSyncExternalStore(dialogs.subscribe, dialogs.current, dialogs.current);
  const dismiss = () => {
    if (request?.dismissable === true) dialogs.answer(request);
  };
  /** Where there is a choice to leave all as it is, going back is that choice. */
  const back = () => {
    const cancel = request?.buttons?.find(({ style }) => style === 'cancel');
    if (request !== null && cancel !== undefined) dialogs.answer(request, cancel);
    else dismiss();
  };
  useBackButton(request === null ? undefined : back);
  if (request === null) return null;
  const { id, title, message, buttons = defaultButtons } = request;
  const ink = { default: colors.accentBright, cancel: colors.text2, destructive: colors.danger };
  return (
    <Modal key={id} transparent animationType="fade" statusBarTranslucent navigationBarTranslucent onRequestClose={back}>
      <View style={[styles.window, { backgroundColor: colors.overlay }]}>
        {/* No Pressable: the keyboard would stop at it. */}
        <View onStartShouldSetResponder={() => true} onResponderRelease={dismiss} style={StyleSheet.absoluteFill} />
        <View
          role="alertdialog"
          aria-modal
          aria-label={title}
          style={[styles.card, { backgroundColor: colors.bgElevated, borderColor: colors.hairline }]}
        >
          <ScrollView style={styles.words} contentContainerStyle={styles.wordsContent}>
            <Text role="heading" style={[styles.title, { color: colors.text1 }]}>
              {title}
            </Text>
            {message !== undefined && <Text style={[styles.message, { color: colors.text2 }]}>{message}</Text>}
          </ScrollView>
          <View style={buttons.length === 2 ? styles.row : styles.column}>
            {buttons.map((button, place) => (
              <Pressable
                key={place}
                role="button"
                aria-label={button.text}
                onPress={() => {
                  dialogs.answer(request, button);
                }}
                style={({ pressed }) => [
                  styles.button,
                  buttons.length === 2 && styles.half,
                  { backgroundColor: colors.bgPanel, borderColor: colors.hairline },
                  pressed && styles.pressed,
                ]}
              >
                <Text style={[styles.label, { color: ink[button.style ?? 'default'] }]}>{button.text}</Text>
              </Pressable>
            ))}
          </View>
        </View>
      </View>
    </Modal>
  );
}

const styles = StyleSheet.create({
  window: { flex: 1, alignItems: 'center', justifyContent: 'center', padding: 28 },
  card: { width: '100%', maxWidth: 340, maxHeight: '80%', borderRadius: 22, borderWidth: 1, padding: 20, gap: 20 },
  words: { flexGrow: 0, flexShrink: 1 },
  wordsContent: { gap: 8 },
  title: { fontSize: 18, lineHeight: 25, fontWeight: '600' },
  message: { fontSize: 15, lineHeight: 22 },
  row: { flexDirection: 'row', gap: 10 },
  column: { gap: 10 },
  button: { minHeight: 46, borderWidth: 1, borderRadius: 14, paddingHorizontal: 12, alignItems: 'center', justifyContent: 'center' },
  half: { flex: 1 },
  pressed: { opacity: 0.6 },
  label: { fontSize: 16, fontWeight: '600', textAlign: 'center' },
});
