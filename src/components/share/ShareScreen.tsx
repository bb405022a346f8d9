import { router } from 'expo-router';
import { ScrollView, View } from 'react-native';
import { useSafeAreaInsets } from 'react-native-safe-area-context';
import type { SharedFile } from '../../features/share-intake/shared-files';
import { useTheme } from '../../theme/AppThemeProvider';
import { makeStyles } from '../../theme/make-styles';
import { useCore } from '../shell/app-core';
import { useSafeBack } from '../shell/back/use-safe-back';
import { TitledPage } from '../shell/TitledPage';
import { Button } from '../ui/Button';
import { CodeText } from '../ui/CodeText';
import { Icon } from '../ui/Icon';
import { Pressable } from '../ui/Pressable';
import { Card } from '../ui/rows/Card';
import { ScreenState } from '../ui/ScreenState';
import { Spinner } from '../ui/Spinner';
import { Text } from '../ui/Text';
import { shareTexts as texts } from './texts';
import { useShareImport } from './use-share-import';

const toHome = () => {
  // There is one home, also when the files came while the app was open.
  router.dismissTo('/');
};

/** What other apps have shared, on its way into the draft of the home page. */
export function ShareScreen() {
  const styles = useStyles();
  const { bottom } = useSafeAreaInsets();
  const { files, failures, error, busy, gate, retry, remove } = useShareImport(toHome);
  const isEmpty = files?.length === 0 && !busy && error === '';
  const mayTryAgain = !isEmpty && (files !== null || error !== '');
  return (
    <TitledPage title={texts.page} onBack={useSafeBack()}>
      <ScrollView style={styles.fill} contentContainerStyle={styles.content}>
        <View style={styles.head}>
          <Text variant="title" role="heading" style={styles.title}>
            {texts.title}
          </Text>
          <Text variant="line" tone="quiet">
            {texts.hint}
          </Text>
        </View>
        {busy && (
          <View role="status" style={styles.line}>
            <Spinner size={16} />
            <Text variant="line" tone="quiet">
              {texts.busy}
            </Text>
          </View>
        )}
        {error !== '' && (
          <Text role="alert" variant="line" tone="danger">
            {error}
          </Text>
        )}
        {typeof gate === 'string' && <Gate gate={gate} />}
        {files !== null && files.length > 0 && (
          <View style={styles.files}>
            {files.map((file, index) => (
              <FileRow
                key={file.id}
                file={file}
                failure={failures[file.id]}
                first={index === 0}
                disabled={busy}
                onRemove={() => {
                  remove(file);
                }}
              />
            ))}
          </View>
        )}
        {isEmpty && typeof gate !== 'string' && <ScreenState kind="empty" icon="file-text" title={texts.nothing} />}
      </ScrollView>
      <View style={[styles.foot, { paddingBottom: Math.max(bottom, 16) }]}>
        {mayTryAgain && <Button kind="plain" size="large" label={texts.again} disabled={busy} onPress={retry} style={styles.fill} />}
        <Button kind="secondary" size="large" label={texts.home} onPress={toHome} style={styles.fill} />
      </View>
    </TitledPage>
  );
}

function Gate({ gate }: { readonly gate: keyof typeof texts.gates }) {
  const { store } = useCore();
  const { text, action } = texts.gates[gate];
  const open = () => {
    const hasComputer = store.getState().runtimeConfig.deviceId !== '';
    router.push(gate === 'first-message' ? '/' : gate === 'no-workspace' && hasComputer ? '/workspace' : '/profile');
  };
  return (
    <Card label={text}>
      <Text variant="reading">{text}</Text>
      {action !== '' && <Button label={action} onPress={open} />}
    </Card>
  );
}

interface FileRowProps {
  readonly file: SharedFile;
  readonly failure: string | undefined;
  readonly first: boolean;
  readonly disabled: boolean;
  readonly onRemove: () => void;
}

function FileRow({ file: { name, mime, size }, failure, first, disabled, onRemove }: FileRowProps) {
  const styles = useStyles();
  const { colors } = useTheme();
  return (
    <View style={[styles.file, !first && styles.next]}>
      <View style={styles.sign}>
        <Icon name={mime.startsWith('image/') ? 'image' : 'file-text'} size={18} color={colors.text2} />
      </View>
      <View style={styles.words}>
        <CodeText variant="reading" numberOfLines={2} style={styles.name}>
          {name}
        </CodeText>
        <Text variant="caption" tone="quiet">{`${sizeText(size)} · ${mime}`}</Text>
        {failure !== undefined && (
          <Text variant="caption" tone="danger">
            {failure}
          </Text>
        )}
        <Pressable
          role="button"
          aria-label={texts.removeSpoken(name)}
          disabled={disabled}
          onPress={onRemove}
          style={[styles.remove, disabled && styles.resting]}
        >
          <Text variant="label" tone="quiet">
            {texts.remove}
          </Text>
        </Pressable>
      </View>
    </View>
  );
}

function sizeText(bytes: number): string {
  if (bytes < 1024) return `${bytes} B`;
  return bytes < 1_048_576 ? `${(bytes / 1024).toFixed(1)} KB` : `${(bytes / 1_048_576).toFixed(1)} MB`;
}

const useStyles = makeStyles(({ panel, colors, fontSize, radius, size, spacing }) => ({
  fill: { flex: 1 },
  content: { flexGrow: 1, gap: spacing.lg, paddingBottom: spacing.xl },
  head: { gap: spacing.xs, paddingTop: spacing.xs },
  title: { fontSize: fontSize.xxl + 4, lineHeight: 30, fontWeight: '700' },
  line: { flexDirection: 'row', alignItems: 'center', gap: spacing.sm },
  files: { ...panel, overflow: 'hidden' },
  file: { flexDirection: 'row', gap: spacing.md, paddingTop: spacing.lg, paddingHorizontal: spacing.lg },
  next: { borderTopWidth: 1, borderTopColor: colors.hairline },
  sign: {
    width: 40,
    height: 40,
    borderRadius: radius.md,
    alignItems: 'center',
    justifyContent: 'center',
    backgroundColor: colors.inputFill,
  },
  words: { flex: 1, minWidth: 0, gap: 2 },
  name: { fontWeight: '600' },
  remove: { alignSelf: 'flex-start', minHeight: size.touchMin, justifyContent: 'center' },
  resting: { opacity: 0.45 },
  foot: {
    flexDirection: 'row',
    gap: spacing.sm,
    marginHorizontal: -spacing.lg,
    paddingTop: spacing.md,
    paddingHorizontal: spacing.lg,
    borderTopWidth: 1,
    borderTopColor: colors.hairline,
    backgroundColor: colors.bgElevated,
  },
}));
