import { useEffect, useRef } from 'react';
import { View, type ScrollView } from 'react-native';
import { useKeyboardDock } from '../shell/use-keyboard-dock';
import { Sheet, type SheetProps } from '../ui/Sheet';
import { StatusModal } from './StatusModal';

interface SheetModalProps extends Omit<SheetProps, 'dismiss' | 'above' | 'scroller'> {
  /** It belongs to no page: another one in front does not close it. */
  readonly aboveAllPages?: boolean;
  /** Where in it one writes. It then stands above the keyboard, and that part of it is in sight. */
  readonly fields?: 'first' | 'last';
  /** What a screen reader says of the place beside the sheet, where a tap closes it. */
  readonly beside: string;
  readonly onClose: () => void;
}

/** A sheet in front of the page. It closes by a tap beside it, by pulling it down and by the phone's way back. */
export function SheetModal({ aboveAllPages = false, fields, beside, onClose, ...rest }: SheetModalProps) {
  const sheet = { ...rest, dismiss: { label: beside, onPress: onClose } };
  return (
    <StatusModal transparent aboveAllPages={aboveAllPages} onRequestClose={onClose}>
      {fields === undefined ? <Sheet {...sheet} /> : <AboveKeyboard sheet={sheet} fields={fields} />}
    </StatusModal>
  );
}

/** While one writes there is little room: a sheet that leaves some of it free takes that, too. */
const WHILE_WRITING = '90%';

function AboveKeyboard({ sheet, fields }: { readonly sheet: SheetProps; readonly fields: 'first' | 'last' }) {
  const { host, onLayout, keyboardOpen, keyboardBottom } = useKeyboardDock(0);
  const scroller = useRef<ScrollView>(null);
  useEffect(() => {
    if (keyboardOpen && fields === 'last') scroller.current?.scrollToEnd();
  }, [fields, keyboardOpen, keyboardBottom]);
  return (
    <View ref={host} onLayout={onLayout} style={{ flex: 1, paddingBottom: keyboardBottom }}>
      <Sheet {...sheet} {...(sheet.height !== undefined && keyboardOpen && { height: WHILE_WRITING })} scroller={scroller} />
    </View>
  );
}
