import { useState } from 'react';
import { TextInput, useWindowDimensions, View } from 'react-native';
import type { GroupFace } from '../../features/friends/model/same-records';
import { useTheme } from '../../theme/AppThemeProvider';
import { makeStyles } from '../../theme/make-styles';
import { SendButton } from '../composer/ComposerButtons';
import { takeSent } from '../friend-conversation/take-sent';
import { usePress } from '../shell/use-press';
import { growingInput } from '../ui/growing-input';
import { MentionChips } from './MentionChips';
import { mentionToken, withMention } from './mention-draft';
import { chatTexts as texts } from './texts';

interface GroupWriteRowProps {
  readonly members: readonly GroupFace[];
  readonly onSend: (text: string, targets: readonly string[]) => Promise<void>;
  readonly onFailed: (error: unknown) => void;
}

const union = (one: readonly string[], other: readonly string[]) => [...new Set([...one, ...other])];

/** What is typed or chosen while a text is on its way belongs to the next one. */
export function GroupWriteRow({ members, onSend, onFailed }: GroupWriteRowProps) {
  const styles = useStyles();
  const { colors, ink } = useTheme();
  const { fontScale } = useWindowDimensions();
  const [draft, setDraft] = useState('');
  const [targets, setTargets] = useState<readonly string[]>([]);
  const [focused, setFocused] = useState(false);
  const { busy, press } = usePress<'send'>();
  const isSending = busy !== null;
  const text = draft.trim();
  const isReady = text !== '' && !isSending;
  const send = () => {
    setTargets([]);
    void press('send', () => onSend(text, targets), {
      done() {
        setDraft((now) => takeSent(now, text));
      },
      failed(error) {
        setTargets((now) => union(targets, now));
        onFailed(error);
      },
    });
  };
  return (
    <>
      {members.length > 0 && (
        <MentionChips
          members={members}
          isMeant={({ memberId, displayName }) => targets.includes(memberId) || draft.includes(mentionToken(displayName))}
          onMention={({ memberId, displayName }) => {
            setDraft((now) => withMention(now, mentionToken(displayName)));
            setTargets((now) => union(now, [memberId]));
          }}
        />
      )}
      <View style={styles.row}>
        <TextInput
          multiline
          aria-label={texts.write}
          placeholder={texts.write}
          placeholderTextColor={ink.faint}
          selectionColor={colors.accent}
          value={draft}
          onChangeText={setDraft}
          onFocus={() => {
            setFocused(true);
          }}
          onBlur={() => {
            setFocused(false);
          }}
          style={[styles.field, { maxHeight: MOST_LINES * LINE * fontScale + AROUND }, focused && styles.focused]}
        />
        <SendButton label={texts.send} enabled={isReady} sending={isSending} onPress={send} />
      </View>
    </>
  );
}

/** With the keyboard there is little room between the heads and the field. */
const MOST_LINES = 2;
const LINE = 22;
const AROUND = 18;

const useStyles = makeStyles(({ colors, fontSize, spacing, size }) => ({
  row: { flexDirection: 'row', alignItems: 'flex-end', gap: spacing.sm, paddingHorizontal: spacing.md },
  field: {
    ...growingInput,
    flex: 1,
    minWidth: 0,
    minHeight: size.inputPill,
    paddingHorizontal: 18,
    paddingVertical: 8,
    borderRadius: size.inputPill / 2,
    borderWidth: 1,
    borderColor: colors.hairlineStrong,
    backgroundColor: colors.bgPanel,
    fontSize: fontSize.input,
    lineHeight: LINE,
    textAlignVertical: 'center',
    color: colors.text1,
    outlineWidth: 0,
  },
  focused: { borderColor: colors.accent },
}));
