import { useState } from 'react';
import { TextInput, View } from 'react-native';
import { useStore } from 'zustand';
import { useTheme } from '../../theme/AppThemeProvider';
import { makeStyles } from '../../theme/make-styles';
import type { ComposerEditor } from './composer-editor';
import { inputText, MAX_INPUT_HEIGHT } from './input-text';
import { MentionLayer } from './MentionLayer';
import { projectMentionEditor } from './mentions/mention-editor';
import { composerTexts as texts } from './texts';
import { inputStyle, restsWhileSending, scrolledBy, useInput, whileEmpty } from './use-input';

interface InlineAppTextInputProps {
  readonly editor: ComposerEditor;
  /** While another draft is on its way, the input is empty. */
  readonly isShown: boolean;
  readonly placeholder: string;
  readonly editable: boolean;
  /** What is written meanwhile is not taken. */
  readonly sending: boolean;
  readonly focused: boolean;
  readonly staysOnTab: boolean;
  /** Offers a key to the list of apps; answers whether it was taken. */
  readonly onMentionKey: (key: string) => boolean;
  readonly onFocus: () => void;
  readonly onBlur: () => void;
}

/** Where the user writes. Mentions are links in the text and names on the screen. */
export function InlineAppTextInput({
  editor,
  isShown,
  placeholder,
  editable,
  sending,
  focused,
  staysOnTab,
  ...handlers
}: InlineAppTextInputProps) {
  const styles = useStyles();
  const { colors, ink } = useTheme();
  const raw = useStore(editor.store, (state) => (isShown ? state.text : ''));
  const moved = useStore(editor.store, (state) => state.moved);
  const [offset, setOffset] = useState(0);
  const projection = projectMentionEditor(raw);
  const { onMentionKey, onFocus, onBlur } = handlers;
  const input = useInput({ editor, projection, moved, focused, staysOnTab, onMentionKey, onBlur });
  const hasMentions = projection.mentions.length > 0;
  const isEmpty = raw === '';
  return (
    <View style={[styles.place, isEmpty && whileEmpty.place, sending && styles.sending]}>
      <TextInput
        {...input}
        multiline
        aria-label={texts.input}
        editable={editable && !(sending && restsWhileSending)}
        placeholder={placeholder}
        placeholderTextColor={ink.faint}
        selectionColor={colors.accent}
        cursorColor={colors.accent}
        textBreakStrategy="simple"
        onScroll={(event) => {
          setOffset(scrolledBy(event));
        }}
        onFocus={onFocus}
        style={[inputText, styles.input, isEmpty && whileEmpty.input, hasMentions && styles.hidden]}
      />
      {hasMentions && <MentionLayer projection={projection} offset={offset} />}
    </View>
  );
}

const useStyles = makeStyles(({ colors }) => ({
  // Beside large letters the buttons go below.
  place: { flexGrow: 1, flexShrink: 1, flexBasis: 110, minWidth: 0 },
  input: { ...inputStyle(colors.accent), maxHeight: MAX_INPUT_HEIGHT, color: colors.text1, textAlignVertical: 'top' },
  sending: { opacity: 0.65 },
  hidden: { color: 'rgba(255,255,255,0)' },
}));
