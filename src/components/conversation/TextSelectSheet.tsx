import { clipboard } from '../../platform/clipboard';
import { StatusModal } from '../status/StatusModal';
import { Button } from '../ui/Button';
import { Sheet } from '../ui/Sheet';
import { Text } from '../ui/Text';
import { conversationTexts as texts } from './texts';

/** A message as plain text, any part of which can be selected. */
export function TextSelectSheet({ text, onClose }: { readonly text: string; readonly onClose: () => void }) {
  if (text === '') return null;
  return (
    <StatusModal transparent animationType="fade" onRequestClose={onClose}>
      <Sheet title={texts.selectText} dismiss={{ label: texts.close, onPress: onClose }}>
        <Text variant="reading" selectable>
          {text}
        </Text>
        <Button kind="secondary" label={texts.copyAll} onPress={() => void clipboard.setText(text).then(onClose, () => undefined)} />
      </Sheet>
    </StatusModal>
  );
}
