import { useMemo } from 'react';
import { FlatList, View } from 'react-native';
import { useSafeAreaInsets } from 'react-native-safe-area-context';
import { isDrawnWhole } from '../../../lib/most-drawn';
import { textPieces } from '../../../lib/text-pieces';
import { clipboard } from '../../platform/clipboard';
import { useTheme } from '../../theme/AppThemeProvider';
import { makeStyles } from '../../theme/make-styles';
import { useBriefly } from '../page-work/use-briefly';
import { StatusModal } from '../status/StatusModal';
import { Icon } from '../ui/Icon';
import { Pressable } from '../ui/Pressable';
import { Text } from '../ui/Text';
import { TopBar } from '../ui/TopBar';
import { conversationTexts as texts } from './texts';

const COPIED_MS = 2000;
/** A longer text comes in pieces, of which only those in sight are drawn; nothing can be selected from one into a far one. */
const LONGEST = 50_000;

/** A message as plain text, any part of which can be selected. */
export function TextSelectSheet({ text, onClose }: { readonly text: string; readonly onClose: () => void }) {
  const styles = useStyles();
  const { top, bottom } = useSafeAreaInsets();
  const pieces = useMemo(() => (isDrawnWhole(text, LONGEST) ? [text] : textPieces(text)), [text]);
  const [copied, sayCopied] = useBriefly<true>();
  const copy = async () => {
    await clipboard.setText(text);
    sayCopied(true, COPIED_MS);
  };
  if (text === '') return null;
  return (
    <StatusModal animationType="slide" onRequestClose={onClose}>
      <View role="dialog" aria-modal aria-label={texts.selectText} tabIndex={-1} style={[styles.page, { paddingTop: top }]}>
        <TopBar
          title={texts.selectText}
          back={{ label: texts.back, onPress: onClose }}
          end={<CopyButton copied={copied === true} onPress={() => void copy().catch(() => undefined)} />}
        />
        <FlatList
          data={pieces}
          renderItem={({ item }) => (
            <Text variant="reading" selectable>
              {item}
            </Text>
          )}
          initialNumToRender={1}
          maxToRenderPerBatch={1}
          windowSize={3}
          contentContainerStyle={{ paddingBottom: bottom + 24 }}
          ListHeaderComponent={
            <Text variant="caption" tone="faint" style={styles.hint}>
              {texts.selectHint}
            </Text>
          }
        />
      </View>
    </StatusModal>
  );
}

/** As wide as its longer word, so that nothing moves when it says that it has copied. */
function CopyButton({ copied, onPress }: { readonly copied: boolean; readonly onPress: () => void }) {
  const styles = useStyles();
  const { colors } = useTheme();
  return (
    <Pressable role="button" aria-label={copied ? texts.copied : texts.copyAll} aria-live="polite" onPress={onPress} style={styles.copy}>
      <Icon name={copied ? 'check' : 'copy'} size={16} color={colors.accentBright} />
      <View>
        <Text variant="label" tone="accent" inBar>
          {copied ? texts.copied : texts.copyAll}
        </Text>
        <Text variant="label" inBar aria-hidden style={styles.widest}>
          {texts.copyAll}
        </Text>
      </View>
    </Pressable>
  );
}

const useStyles = makeStyles(({ colors, spacing, size }) => ({
  page: { outlineWidth: 0, flex: 1, paddingHorizontal: spacing.lg, backgroundColor: colors.bgBase },
  hint: { paddingTop: spacing.xs, paddingBottom: spacing.md },
  copy: { minHeight: size.touchMin, flexDirection: 'row', alignItems: 'center', gap: 6 },
  widest: { height: 0, opacity: 0 },
}));
