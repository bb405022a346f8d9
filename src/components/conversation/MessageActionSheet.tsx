import type { ChatRow } from '../../features/control-plane/sessions/model/rows/chat-row';
import { formatTurnDuration } from '../../features/control-plane/sessions/model/rows/turn-timing';
import { rowTexts } from '../conversation-rows/texts';
import { StatusModal } from '../status/StatusModal';
import { Button } from '../ui/Button';
import { Sheet } from '../ui/Sheet';
import { Text } from '../ui/Text';
import { messageRowActions, type RowAction } from './row-actions';
import { conversationTexts as texts } from './texts';

interface MessageActionSheetProps {
  readonly row: ChatRow | null;
  readonly onSelect: (key: RowAction['key']) => void;
  readonly onClose: () => void;
}

/** What can be done with the message that was held down. */
export function MessageActionSheet({ row, onSelect, onClose }: MessageActionSheetProps) {
  const actions = row === null ? [] : messageRowActions(row);
  if (row === null || actions.length === 0) return null;
  const timing = row.kind === 'assistant' ? row.turnTiming : undefined;
  return (
    <StatusModal transparent animationType="fade" onRequestClose={onClose}>
      <Sheet title={texts.message} dismiss={{ label: texts.close, onPress: onClose }}>
        {actions.map(({ key, label, destructive }) => (
          <Button
            key={key}
            kind={destructive === true ? 'danger' : 'secondary'}
            label={label}
            onPress={() => {
              onSelect(key);
            }}
          />
        ))}
        {timing !== undefined && (
          <Text variant="caption" tone="faint">
            {rowTexts.turnTook(formatTurnDuration(timing.durationMs))}
          </Text>
        )}
      </Sheet>
    </StatusModal>
  );
}
