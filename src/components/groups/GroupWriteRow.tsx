import { useState } from 'react';
import { StyleSheet, TextInput, useWindowDimensions, View } from 'react-native';
import type { GroupFace } from '../../features/friends/model/same-records';
import type { Writing } from '../../features/friends/writing';
import { useTheme } from '../../theme/AppThemeProvider';
import { makeStyles } from '../../theme/make-styles';
import { SendButton } from '../composer/ComposerButtons';
import { useWritten } from '../friend-conversation/use-writing';
import { growingInput } from '../ui/growing-input';
import { Text } from '../ui/Text';
import { mentionToken, withMention } from './mention-draft';
import { MentionChips } from './MentionChips';
import { chatTexts as texts } from './texts';

interface GroupWriteRowProps {
  readonly writing: Writing;
  readonly members: readonly GroupFace[];
  readonly onSend: (text: string, targets: readonly string[]) => Promise<void>;
  readonly onFailed: (error: unknown) => void;
}

/** What is typed or chosen while a text is on its way belongs to the next one. */
export function GroupWriteRow({ writing, members, onSend, onFailed }: GroupWriteRowProps) {
  const styles = useStyles();
  const { colors } = useTheme();
  const { fontScale } = useWindowDimensions();
  const [focused, setFocused] = useState(false);
  const { text, targets, isReady, isSending, send } = useWritten(writing);
  return (
    <>
      {members.length > 0 && (
        <MentionChips
          members={members}
          isMeant={({ memberId, displayName }) => targets.includes(memberId) || text.includes(mentionToken(displayName))}
          onMention={({ memberId, displayName }) => {
            writing.mention(withMention(text, mentionToken(displayName)), memberId);
          }}
        />
      )}
      <View style={styles.row}>
        <View style={[styles.box, focused && styles.focused]}>
          {text === '' && (
            // The field's own hint would take a second line where the phone is narrow.
            <View aria-hidden style={styles.hint}>
              <Text variant="reading" tone="faint" numberOfLines={1}>
                {texts.write}
              </Text>
            </View>
          )}
          <TextInput
            multiline
            aria-label={texts.write}
            selectionColor={colors.accent}
            value={text}
            onChangeText={writing.write}
            onFocus={() => {
              setFocused(true);
            }}
            onBlur={() => {
              setFocused(false);
            }}
            style={[styles.input, { maxHeight: MOST_LINES * LINE * fontScale + 2 * PADDING }]}
          />
        </View>
        <SendButton
          label={texts.send}
          enabled={isReady}
          sending={isSending}
          onPress={() => {
            send(onSend, onFailed);
          }}
        />
      </View>
    </>
  );
}

/** With the keyboard there is little room between the heads and the field. */
const MOST_LINES = 2;
const LINE = 22;
const PADDING = 8;

const useStyles = makeStyles(({ colors, fontSize, spacing, size }) => ({
  row: { flexDirection: 'row', alignItems: 'flex-end', gap: spacing.sm, paddingHorizontal: spacing.md },
  box: {
    flex: 1,
    minWidth: 0,
    minHeight: size.inputPill,
    justifyContent: 'center',
    borderRadius: size.inputPill / 2,
    borderWidth: 1,
    borderColor: colors.hairlineStrong,
    backgroundColor: colors.bgPanel,
  },
  hint: { ...StyleSheet.absoluteFill, justifyContent: 'center', paddingHorizontal: 17, pointerEvents: 'none' },
  input: {
    ...growingInput(PADDING),
    paddingHorizontal: 17,
    paddingVertical: PADDING,
    fontSize: fontSize.input,
    lineHeight: LINE,
    color: colors.text1,
    outlineWidth: 0,
  },
  focused: { borderColor: colors.accent },
}));
