// How the editor and the phone's input follow each other. The phone reports late: what it says of a text that was replaced
// meanwhile does not count.
import { useRef } from 'react';
import type { NativeSyntheticEvent, TextInputProps, TextInputScrollEventData, TextStyle } from 'react-native';
import { typedSign } from './mentions/mention-editor';
import { takeSelection, takeText } from './take-edit';
import type { InputSide } from './take-edit';

export function useInput({ editor, projection: { text, toDisplay }, moved, onMentionKey, onBlur }: InputSide) {
  const isLate = useRef(false);
  const selection = moved === null ? {} : { selection: { start: toDisplay(moved.start), end: toDisplay(moved.end, 'end') } };
  return {
    value: text,
    ...selection,
    onChangeText(next) {
      // The keys of an on-screen keyboard come as what they have written.
      const sign = typedSign(editor.store.getState().text, next);
      const isTaken = (sign === '\n' && onMentionKey('Enter')) || (sign === '\t' && onMentionKey('Tab'));
      isLate.current = isTaken || takeText(editor, next);
    },
    onSelectionChange(event) {
      if (!isLate.current) takeSelection(editor, event.nativeEvent.selection);
      isLate.current = false;
    },
    onBlur,
  } satisfies TextInputProps;
}

/** It grows with its text by itself. */
export const inputStyle = (_accent: string): TextStyle => ({});

/** The placeholder needs the room of a text. */
export const whileEmpty = { place: {}, input: {} };

/** An input that is not editable would lose the keyboard. */
export const restsWhileSending = false;

export const scrolledBy = (event: NativeSyntheticEvent<TextInputScrollEventData>): number => event.nativeEvent.contentOffset.y;
