import type { ReactNode } from 'react';
import type { ChatRow } from '../../features/control-plane/sessions/model/rows/chat-row';
import { Pressable } from '../ui/Pressable';

interface MessageTargetProps {
  readonly row: ChatRow;
  readonly onPress?: (() => void) | undefined;
  readonly onLongPressRow: ((row: ChatRow) => void) | undefined;
  readonly children: ReactNode;
}

/** A message as wide as the list, to be held down for what can be done with it. */
export function MessageTarget({ row, onPress, onLongPressRow, children }: MessageTargetProps) {
  if (onPress === undefined && onLongPressRow === undefined) return children;
  return (
    <Pressable
      accessible={false}
      delayLongPress={380}
      {...(onPress === undefined ? {} : { onPress })}
      {...(onLongPressRow === undefined
        ? {}
        : {
            onLongPress: () => {
              onLongPressRow(row);
            },
          })}
    >
      {children}
    </Pressable>
  );
}
