import type { ReactNode } from 'react';
import { ScrollView, View, type StyleProp, type ViewStyle } from 'react-native';
import { useKeyboardDock } from './use-keyboard-dock';

interface ScrollAboveKeyboardProps {
  readonly style: ViewStyle;
  readonly contentContainerStyle: StyleProp<ViewStyle>;
  readonly children: ReactNode;
}

/** A page that scrolls, and ends above the keyboard: the phone brings the field with the focus into what is left. */
export function ScrollAboveKeyboard({ style, contentContainerStyle, children }: ScrollAboveKeyboardProps) {
  const { host, onLayout, keyboardBottom } = useKeyboardDock(0);
  return (
    <View ref={host} onLayout={onLayout} style={style}>
      <ScrollView
        keyboardShouldPersistTaps="handled"
        style={{ marginBottom: keyboardBottom }}
        contentContainerStyle={contentContainerStyle}
      >
        {children}
      </ScrollView>
    </View>
  );
}
