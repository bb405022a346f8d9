import type { ComposerEditor, EditorState } from './composer-editor';
import { projectMentionEditor, readMentionEdit } from './mentions/mention-editor';
import type { MentionProjection } from './mentions/mention-editor';

/** What the input of a platform is told. */
export interface InputSide {
  readonly editor: ComposerEditor;
  readonly projection: MentionProjection;
  readonly moved: EditorState['moved'];
  readonly focused: boolean;
  /** What is written can be sent only from here: the Tab key leads to the button for that first. */
  readonly staysOnTab: boolean;
  /** Offers a key to the list of apps; answers whether it was taken. */
  readonly onMentionKey: (key: string) => boolean;
  /** Nobody writes any more. */
  readonly onBlur: () => void;
}

/** Takes over what the input holds now. Answers whether the input has to show something else. */
export function takeText({ store, write }: ComposerEditor, next: string): boolean {
  const { text, cursor, isOther } = readMentionEdit(store.getState().text, next);
  write(text, cursor, isOther);
  return isOther;
}

/** Takes over where the cursor stands in the input. */
export function takeSelection({ store, select }: ComposerEditor, { start, end }: { readonly start: number; readonly end: number }): void {
  const { toRaw } = projectMentionEditor(store.getState().text);
  const from = toRaw(start);
  select({ start: from, end: start === end ? from : toRaw(end, 'end') });
}
