import { useRef } from 'react';
import { ScrollView, View } from 'react-native';
import { firstUnits } from '../../../lib/cut-text';
import { showUnseen } from '../../../lib/show-unseen';
import { composerAttachmentKey } from '../../features/control-plane/prompts/model/composer-attachment';
import type { ComposerAttachment } from '../../features/control-plane/prompts/model/prompt-attachment';
import { useTheme } from '../../theme/AppThemeProvider';
import { makeStyles } from '../../theme/make-styles';
import { CodeText } from '../ui/CodeText';
import { Icon } from '../ui/Icon';
import { Pressable } from '../ui/Pressable';
import { Text } from '../ui/Text';
import { keepFocus } from '../ui/touch/keep-focus';
import type { Progress } from './bring-files';
import { composerTexts as texts } from './texts';

interface AttachmentsBarProps {
  readonly attachments: readonly ComposerAttachment[];
  readonly progress: Progress['shares'];
  readonly disabled: boolean;
  readonly onRemove: (attachment: ComposerAttachment) => void;
}

/** How much of a name's end always shows: it says what the file is. */
const ENDING = 9;

/** What goes with the text; it scrolls sideways inside the box. */
export function AttachmentsBar({ attachments, progress, disabled, onRemove }: AttachmentsBarProps) {
  const styles = useStyles();
  const bar = useRef<ScrollView>(null);
  const before = useRef(attachments.length);
  return (
    <ScrollView
      ref={bar}
      horizontal
      showsHorizontalScrollIndicator={false}
      keyboardShouldPersistTaps="always"
      // What was just picked is seen to be there.
      onContentSizeChange={() => {
        if (attachments.length > before.current) bar.current?.scrollToEnd();
        before.current = attachments.length;
      }}
      contentContainerStyle={styles.bar}
    >
      {attachments.map((attachment) => (
        <FileChip
          key={composerAttachmentKey(attachment)}
          attachment={attachment}
          uploaded={progress[composerAttachmentKey(attachment)]}
          disabled={disabled}
          onRemove={() => {
            onRemove(attachment);
          }}
        />
      ))}
    </ScrollView>
  );
}

interface FileChipProps {
  readonly attachment: ComposerAttachment;
  /** From 0 to 1, while it is on its way. */
  readonly uploaded: number | undefined;
  readonly disabled: boolean;
  readonly onRemove: () => void;
}

function FileChip({ attachment: { name, kind, stagingId }, uploaded, disabled, onRemove }: FileChipProps) {
  const styles = useStyles();
  const { colors, ink } = useTheme();
  const shown = showUnseen(name);
  const beginning = firstUnits(shown, Math.max(0, shown.length - ENDING));
  return (
    <View style={styles.chip}>
      <Icon name={kind === 'image' ? 'image' : 'file-text'} size={16} color={colors.text2} />
      <View style={styles.name}>
        <CodeText variant="caption" numberOfLines={1} style={styles.beginning}>
          {beginning}
        </CodeText>
        <CodeText variant="caption" numberOfLines={1} style={styles.ending}>
          {shown.slice(beginning.length)}
        </CodeText>
      </View>
      {(stagingId === '' || uploaded !== undefined) && (
        <Text variant="caption" tone="quiet" style={styles.state}>
          {uploaded === undefined || uploaded === 0 ? texts.notUploaded : texts.uploaded(Math.floor(uploaded * 100))}
        </Text>
      )}
      <Pressable
        {...keepFocus}
        role="button"
        aria-label={texts.removeAttachment(name)}
        disabled={disabled}
        onPress={onRemove}
        style={styles.remove}
      >
        <Icon name="x" size={14} color={disabled ? colors.text3 : ink.faint} />
      </Pressable>
    </View>
  );
}

const useStyles = makeStyles(({ colors, spacing, radius, size }) => ({
  bar: { gap: spacing.sm, paddingTop: spacing.sm, paddingHorizontal: spacing.sm },
  chip: {
    height: 36,
    maxWidth: 200,
    paddingLeft: 10,
    flexDirection: 'row',
    alignItems: 'center',
    borderRadius: radius.md,
    backgroundColor: colors.inputFill,
  },
  name: { flexShrink: 1, flexDirection: 'row', marginLeft: 6 },
  beginning: { flexShrink: 1 },
  ending: { flexShrink: 0, maxWidth: '100%' },
  state: { fontVariant: ['tabular-nums'] },
  // Easier to hit than it looks.
  remove: { width: size.touchMin, height: size.touchMin, margin: -6, alignItems: 'center', justifyContent: 'center' },
}));
