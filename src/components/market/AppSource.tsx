import { useEffect, useEffectEvent, useState } from 'react';
import { FlatList, ScrollView, View } from 'react-native';
import { readSource, type Source, withNextPage } from '../../features/market/model/market-answers';
import { useTheme } from '../../theme/AppThemeProvider';
import { makeStyles } from '../../theme/make-styles';
import { useOrvoStore } from '../shell/app-core';
import { Button } from '../ui/Button';
import { CodeText } from '../ui/CodeText';
import { Icon } from '../ui/Icon';
import { Pressable } from '../ui/Pressable';
import { Text } from '../ui/Text';
import type { Task } from './AppActionSheet';
import { BackToDetails } from './BackToDetails';
import { menuTexts as texts } from './texts';

const PAGE = 100;

interface AppSourceProps {
  readonly id: string;
  readonly isBusy: boolean;
  readonly run: Task;
  readonly onBack: () => void;
}

/** The files that an app is made of, to be read. */
export function AppSource({ id, isBusy, run, onBack }: AppSourceProps) {
  const styles = useStyles();
  const ask = useOrvoStore((state) => state.readComputer);
  const [shown, setShown] = useState<Source | null>(null);
  const [above, setAbove] = useState<readonly string[]>([]);
  const [offset, setOffset] = useState(0);
  const read = (path: string, from: number, nextAbove: readonly string[]) => {
    run(async () => {
      const next = readSource(await ask((calls) => calls.browseAppSource(id, path, from)));
      setShown(shown !== null && from > 0 ? withNextPage(shown, next) : next);
      setOffset(from);
      setAbove(nextAbove);
    });
  };
  const begin = useEffectEvent(() => {
    read('', 0, []);
  });
  useEffect(() => {
    begin();
  }, []);
  const parent = above.at(-1);
  return (
    <View style={styles.page}>
      <BackToDetails onPress={onBack}>
        {parent !== undefined && (
          <Pressable
            role="button"
            disabled={isBusy}
            onPress={() => {
              read(parent, 0, above.slice(0, -1));
            }}
            style={styles.up}
          >
            <Text variant="label" tone="accent">
              {texts.up}
            </Text>
          </Pressable>
        )}
      </BackToDetails>
      <CodeText variant="line" tone="quiet" numberOfLines={1} ellipsizeMode="head" style={styles.path}>
        {shown?.path || texts.sourceRoot}
      </CodeText>
      {shown?.kind === 'file' && <File file={shown} />}
      {shown?.kind === 'directory' && (
        <FlatList
          data={shown.items}
          keyExtractor={({ path }) => path}
          style={styles.list}
          contentContainerStyle={styles.rows}
          renderItem={({ item }) => (
            <Entry
              {...item}
              disabled={isBusy}
              onPress={() => {
                read(item.path, 0, [...above, shown.path]);
              }}
            />
          )}
          ListFooterComponent={
            shown.hasMore ? (
              <Button
                kind="secondary"
                label={texts.moreFiles}
                disabled={isBusy}
                onPress={() => {
                  read(shown.path, offset + PAGE, above);
                }}
              />
            ) : null
          }
        />
      )}
    </View>
  );
}

const File = ({ file }: { readonly file: Extract<Source, { kind: 'file' }> }) => {
  const styles = useStyles();
  return (
    <ScrollView style={styles.list} contentContainerStyle={styles.rows}>
      <CodeText selectable variant="caption" style={styles.code}>
        {file.content}
      </CodeText>
      {file.truncated && <Text tone="quiet">{texts.cut}</Text>}
    </ScrollView>
  );
};

interface EntryProps {
  readonly name: string;
  readonly directory: boolean;
  readonly disabled: boolean;
  readonly onPress: () => void;
}

function Entry({ name, directory, disabled, onPress }: EntryProps) {
  const styles = useStyles();
  const { colors } = useTheme();
  return (
    <Pressable role="button" disabled={disabled} onPress={onPress} style={styles.entry}>
      <CodeText variant="reading" numberOfLines={1} style={styles.name}>
        {`${directory ? '📁' : '📄'} ${name}`}
      </CodeText>
      <Icon name="chevron-right" size={16} color={colors.text3} />
    </Pressable>
  );
}

const useStyles = makeStyles(({ colors, spacing, size, monoFont }) => ({
  page: { flex: 1, paddingHorizontal: spacing.xl },
  up: { minHeight: size.touchMin, justifyContent: 'center', paddingLeft: spacing.lg },
  path: { flexShrink: 0, paddingTop: spacing.xs, paddingBottom: 10, fontFamily: monoFont },
  list: { flex: 1 },
  rows: { paddingBottom: 32 },
  code: { fontFamily: monoFont, paddingBottom: spacing.md },
  entry: {
    minHeight: size.touchMin,
    flexDirection: 'row',
    alignItems: 'center',
    gap: 10,
    borderTopWidth: 1,
    borderTopColor: colors.hairline,
  },
  name: { flex: 1 },
}));
