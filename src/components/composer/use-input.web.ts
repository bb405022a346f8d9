// How the editor and the browser's input follow each other. The input keeps its own text, and what the editor changes in it goes
// through the browser's own commands: so every step can be undone, and mentions come back as mentions.
import { useLayoutEffect, useRef } from 'react';
import type { NativeSyntheticEvent, TextInput, TextInputProps, TextInputScrollEventData, TextStyle } from 'react-native';
import { growingInput } from '../ui/growing-input';
import { isBesideInput } from '../ui/touch/keep-focus.web';
import { PADDING } from './input-text';
import { mentionAtBoundary, projectMentionEditor } from './mentions/mention-editor';
import { changeBetween } from './mentions/text-change';
import { takeSelection, takeText } from './take-edit';
import type { InputSide } from './take-edit';

/** How many texts with mentions are kept for undoing. */
const REMEMBERED = 50;

export function useInput({ editor, projection, moved, focused, staysOnTab, onMentionKey, onBlur }: InputSide) {
  const input = useRef<TextInput>(null);
  /** What the input holds: asking it for a long text takes longer than everything else. */
  const held = useRef('');
  /** What it has shown, newest last, with the raw text behind it. */
  const history = useRef<readonly { readonly text: string; readonly raw: string }[]>([]);
  const elementOf = () => input.current as HTMLTextAreaElement | null;

  useLayoutEffect(() => {
    const element = elementOf();
    if (element === null) return;
    const { text, mentions, toDisplay } = projection;
    if (held.current !== text) {
      held.current = text;
      replaceText(element, text);
    }
    // Some browsers give the focus to an input whose cursor is moved.
    if (moved !== null && focused) {
      const end = toDisplay(moved.end, 'end');
      element.setSelectionRange(toDisplay(moved.start), end);
      // The browser follows only the cursor that its user moves.
      if (end === text.length) element.scrollTop = element.scrollHeight;
    }
    if (!growsByItself) {
      element.style.height = 'auto';
      element.style.height = `${element.scrollHeight}px`;
    }
    if (mentions.length > 0) history.current = [...history.current.slice(1 - REMEMBERED), { text, raw: editor.store.getState().text }];
  }, [editor, projection, moved, focused]);

  /** The send button is there only while somebody writes. So moving the focus to it does not end the writing yet. */
  const leaveFor = (next: EventTarget | null) => {
    if (next === elementOf()) return;
    if (!focused || !isBesideInput(next)) onBlur();
    else next.addEventListener('focusout', ({ relatedTarget }) => leaveFor(relatedTarget), { once: true });
  };

  return {
    ref: input,
    onChange({ nativeEvent }) {
      const { text: next, inputType = '' } = nativeEvent as typeof nativeEvent & { readonly inputType?: string };
      held.current = next;
      const { text } = editor.store.getState();
      const before = projectMentionEditor(text).text;
      if (next === before) return;
      const known = inputType.startsWith('history') ? history.current.findLast((one) => one.text === next)?.raw : undefined;
      if (known === undefined) takeText(editor, next);
      else editor.write(known, projectMentionEditor(known).toRaw(changeBetween(before, next).newEnd, 'end'));
    },
    onSelectionChange(event) {
      takeSelection(editor, event.nativeEvent.selection);
    },
    onKeyPress(event) {
      const { key, isComposing } = event.nativeEvent as typeof event.nativeEvent & { readonly isComposing?: boolean };
      const element = elementOf();
      if (isComposing === true || element === null) return;
      if (onMentionKey(key)) event.preventDefault();
      // It leads to what stands beside the input only while nobody writes.
      else if (key === 'Tab' && !staysOnTab) onBlur();
      else if (key === 'Backspace' || key === 'Delete') selectMentionAt(element, editor.store.getState().text, key);
    },
    onBlur({ nativeEvent }) {
      leaveFor((nativeEvent as unknown as FocusEvent).relatedTarget);
    },
  } satisfies TextInputProps & { readonly ref: unknown };
}

/** The key then deletes a mention whole. */
function selectMentionAt(element: HTMLTextAreaElement, raw: string, key: 'Backspace' | 'Delete'): void {
  const { selectionStart, selectionEnd } = element;
  const direction = key === 'Backspace' ? 'backward' : 'forward';
  const mention = selectionStart === selectionEnd ? mentionAtBoundary(raw, selectionStart, direction) : undefined;
  if (mention !== undefined) element.setSelectionRange(mention.displayStart, mention.displayEnd);
}

function replaceText(element: HTMLTextAreaElement, text: string): void {
  // What was sent, or belongs to another draft, does not come back.
  if (text !== '' && document.activeElement === element) {
    const { from, oldEnd, newEnd } = changeBetween(element.value, text);
    element.setSelectionRange(from, oldEnd);
    document.execCommand(newEnd === from ? 'delete' : 'insertText', false, text.slice(from, newEnd));
  }
  if (element.value !== text) element.value = text;
}

const growsByItself = CSS.supports('field-sizing', 'content');

// Its caret would take the colour of the text, which may be hidden.
export const inputStyle = (accent: string) => ({ ...growingInput(PADDING), caretColor: accent }) as TextStyle;

/** While only the placeholder stands there: where letters are large its end is cut off, rather than the field growing. */
export const whileEmpty = { place: { flexBasis: 48 }, input: { whiteSpace: 'nowrap' } as TextStyle };

export const restsWhileSending = true;

export const scrolledBy = (event: NativeSyntheticEvent<TextInputScrollEventData>): number =>
  (event.target as unknown as HTMLElement).scrollTop;
