import { View } from 'react-native';
import type { useKeyboardDock } from '../shell/use-keyboard-dock';
import { Sheet, type SheetProps } from '../ui/Sheet';
import { StatusModal } from './StatusModal';

interface SheetModalProps extends Omit<SheetProps, 'dismiss' | 'above'> {
  readonly visible?: boolean;
  /** It belongs to no page: another one in front does not close it. */
  readonly aboveAllPages?: boolean;
  /** For a sheet that one writes in: it stands above the keyboard. */
  readonly dock?: Pick<ReturnType<typeof useKeyboardDock>, 'host' | 'onLayout' | 'keyboardBottom'>;
  /** What a screen reader says of the place beside the sheet, where a tap closes it. */
  readonly beside: string;
  readonly onClose: () => void;
}

/** A sheet in front of the page. It closes by a tap beside it, by pulling it down and by the phone's way back. */
export function SheetModal({ visible = true, aboveAllPages = false, dock, beside, onClose, ...sheet }: SheetModalProps) {
  const content = <Sheet {...sheet} dismiss={{ label: beside, onPress: onClose }} />;
  return (
    <StatusModal visible={visible} transparent aboveAllPages={aboveAllPages} onRequestClose={onClose}>
      {dock === undefined ? (
        content
      ) : (
        <View ref={dock.host} onLayout={dock.onLayout} style={{ flex: 1, paddingBottom: dock.keyboardBottom }}>
          {content}
        </View>
      )}
    </StatusModal>
  );
}
