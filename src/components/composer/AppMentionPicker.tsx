import { useLayoutEffect } from 'react';
import { ScrollView, View } from 'react-native';
import type { MobileApp } from '../../features/control-plane/clients/model/mini-app-records';
import { makeStyles } from '../../theme/make-styles';
import { AppIcon } from '../market/AppIcon';
import { useAppIcon } from '../market/use-app-icons';
import { Pressable } from '../ui/Pressable';
import { Text } from '../ui/Text';
import { backToInput, keepFocus } from '../ui/touch/keep-focus';
import type { ComposerEditor } from './composer-editor';
import { mentionTexts as texts } from './texts';
import { useAppMention } from './use-app-mention';

/** Takes a key, or leaves it to the input. */
export type KeyHandler = (key: string) => boolean;

interface AppMentionPickerProps {
  readonly editor: ComposerEditor;
  /** Hears who takes keys; null while the list is closed. */
  readonly keyHandler: (handler: KeyHandler | null) => void;
}

/** Lies above the composer while an app is being named, and moves nothing. */
export function AppMentionPicker({ editor, keyHandler }: AppMentionPickerProps) {
  const styles = useStyles();
  const mention = useAppMention(editor);
  useLayoutEffect(() => {
    keyHandler(mention?.takeKey ?? null);
    return () => {
      keyHandler(null);
    };
  });
  if (mention === null) return null;
  const { matches, chosen, error, pick } = mention;
  return (
    <View style={styles.list} aria-label={texts.list}>
      <ScrollView keyboardShouldPersistTaps="always" contentContainerStyle={styles.rows}>
        {matches.map((app, at) => (
          <AppRow
            key={app.id}
            app={app}
            selected={at === chosen}
            onPress={() => {
              pick(at);
            }}
          />
        ))}
        {matches.length === 0 && (
          <Text tone="quiet" style={styles.note}>
            {error || texts.searching}
          </Text>
        )}
      </ScrollView>
    </View>
  );
}

interface AppRowProps {
  readonly app: MobileApp;
  readonly selected: boolean;
  readonly onPress: () => void;
}

function AppRow({ app: { id, name, installed, iconUrl }, selected, onPress }: AppRowProps) {
  const styles = useStyles();
  return (
    <Pressable
      {...keepFocus}
      role="button"
      aria-label={texts.mention(name)}
      aria-selected={selected}
      onPress={(event) => {
        onPress();
        backToInput(event);
      }}
      style={[styles.row, selected && styles.selected]}
    >
      <AppIcon size={28} sign="grid" icon={useAppIcon(id)} address={iconUrl} />
      <Text tone={selected ? 'accent' : 'plain'} numberOfLines={1} style={styles.name}>
        {name}
      </Text>
      {!installed && (
        <Text variant="caption" tone="faint">
          {texts.notInstalled}
        </Text>
      )}
    </Pressable>
  );
}

const useStyles = makeStyles(({ colors, spacing, radius, size }) => ({
  list: {
    position: 'absolute',
    left: 0,
    right: 0,
    bottom: '100%',
    marginBottom: spacing.sm,
    maxHeight: 220,
    zIndex: 1,
    borderRadius: radius.xl,
    borderWidth: 1,
    borderColor: colors.hairlineStrong,
    backgroundColor: colors.bgElevated,
    overflow: 'hidden',
  },
  rows: { paddingVertical: spacing.xs },
  row: { minHeight: size.touchMin, paddingHorizontal: spacing.md, flexDirection: 'row', alignItems: 'center', gap: spacing.md },
  selected: { backgroundColor: colors.accentSoft },
  name: { flex: 1 },
  note: { padding: spacing.lg },
}));
