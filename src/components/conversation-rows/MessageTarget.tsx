import { useState, type ReactNode } from 'react';
import type { ChatRow } from '../../features/control-plane/sessions/model/rows/chat-row';
import { useTheme } from '../../theme/AppThemeProvider';
import { makeStyles } from '../../theme/make-styles';
import { Icon } from '../ui/Icon';
import { Pressable } from '../ui/Pressable';
import { HoldableRow } from './HeldMark';
import { rowTexts as texts } from './texts';

interface MessageTargetProps {
  readonly row: ChatRow;
  /** A piece of a message that goes on below. */
  readonly goesOn?: boolean | undefined;
  readonly onPress?: (() => void) | undefined;
  readonly onLongPressRow: ((row: ChatRow) => void) | undefined;
  readonly children: ReactNode;
}

/** A message as wide as the list, to be held down for what can be done with it. */
export function MessageTarget({ row, goesOn = false, onPress, onLongPressRow, children }: MessageTargetProps) {
  if (onPress === undefined && onLongPressRow === undefined) return children;
  const open =
    onLongPressRow &&
    (() => {
      onLongPressRow(row);
    });
  return (
    <Pressable
      accessible={false}
      tabIndex={-1}
      delayLongPress={380}
      {...(onPress === undefined ? {} : { onPress })}
      {...(open === undefined ? {} : { onLongPress: open })}
    >
      <HoldableRow id={row.id}>{children}</HoldableRow>
      {open !== undefined && !goesOn && <ActionsKey isLeft={row.kind !== 'assistant'} onPress={open} />}
    </Pressable>
  );
}

/** The same for keyboards and screen readers, who hold nothing down. It is seen while it has the focus. */
function ActionsKey({ isLeft, onPress }: { readonly isLeft: boolean; readonly onPress: () => void }) {
  const styles = useStyles();
  const { colors } = useTheme();
  const [isFocused, setFocused] = useState(false);
  return (
    <Pressable
      role="button"
      aria-label={texts.messageActions}
      onPress={onPress}
      onFocus={() => {
        setFocused(true);
      }}
      onBlur={() => {
        setFocused(false);
      }}
      style={[styles.key, isLeft && styles.left, isFocused && styles.seen]}
    >
      {isFocused && <Icon name="list" size={16} color={colors.text1} />}
    </Pressable>
  );
}

const useStyles = makeStyles(({ colors, radius }) => ({
  // Were it transparent, a phone would take it for absent.
  key: { position: 'absolute', top: 0, right: 0, width: 1, height: 1, overflow: 'hidden' },
  left: { left: 0, right: undefined },
  seen: { width: 34, height: 34, padding: 9, borderRadius: radius.sm, backgroundColor: colors.bgElevated },
}));
