import { useEffect } from 'react';
import { View } from 'react-native';
import { deviceCopy } from '../../features/control-plane/core/copy/copy';
import { useTheme } from '../../theme/AppThemeProvider';
import { makeStyles } from '../../theme/make-styles';
import { HeavyPoolPage } from '../heavy-pool/HeavyPoolPage';
import { useAhead } from '../shell/lazy-page';
import { useOpenModal } from '../shell/use-open-modal';
import { SheetModal } from '../status/SheetModal';
import { Button } from '../ui/Button';
import { Icon } from '../ui/Icon';
import type { IconName } from '../ui/icon-shapes';
import { Pressable } from '../ui/Pressable';
import { Switch } from '../ui/Switch';
import { Text } from '../ui/Text';
import type { Picking, Source } from './pick-files';
import { attachTexts as texts } from './texts';

interface AttachSheetProps {
  readonly picking: Picking;
  readonly original: boolean;
  readonly onOriginal: (original: boolean) => void;
  readonly onClose: () => void;
  readonly onOpenHeavyPool: () => void;
}

const sources: readonly (readonly [Source, IconName])[] = [
  ['camera', 'camera'],
  ['library', 'image'],
  ['document', 'file-text'],
];

/** Where the user takes pictures and files from. It closes with the choice; what is picked shows in the box. */
export function AttachSheet({ picking, original, onOriginal, onClose, onOpenHeavyPool }: AttachSheetProps) {
  const styles = useStyles();
  const { colors } = useTheme();
  const pool = deviceCopy().heavy.title;
  useOpenModal('attach');
  useAhead(HeavyPoolPage);
  useEffect(() => {
    // What is on its way ends with a new pick. The browser opens its own window only right after a tap.
    picking.cancel();
    void picking.prepare();
  }, [picking]);
  return (
    <SheetModal
      title={texts.open}
      beside={texts.closeBeside}
      onClose={onClose}
      aside={
        <Pressable
          role="link"
          aria-label={pool}
          onPress={() => {
            onClose();
            onOpenHeavyPool();
          }}
          style={styles.pool}
        >
          <Text variant="label" tone="accent">
            {pool}
          </Text>
          <Icon name="chevron-right" size={16} color={colors.accentBright} />
        </Pressable>
      }
    >
      <Pressable
        role="switch"
        aria-label={texts.original}
        aria-checked={original}
        onPress={() => {
          onOriginal(!original);
        }}
        style={styles.original}
      >
        <Text variant="reading" style={styles.fill}>
          {texts.original}
        </Text>
        <Switch on={original} />
      </Pressable>
      <View style={styles.rule} />
      {sources.map(([source, icon]) => (
        <Pressable
          key={source}
          role="button"
          aria-label={texts[source].name}
          onPress={() => {
            void picking.pick(source, original);
            onClose();
          }}
          style={styles.source}
        >
          <View style={styles.sign}>
            <Icon name={icon} size={22} color={colors.text1} />
          </View>
          <View style={styles.words}>
            <Text variant="reading" style={styles.name}>
              {texts[source].name}
            </Text>
            <Text variant="caption" tone="quiet">
              {texts[source].hint}
            </Text>
          </View>
        </Pressable>
      ))}
      <Button label={texts.cancel} kind="secondary" size="large" onPress={onClose} style={styles.cancel} />
    </SheetModal>
  );
}

const useStyles = makeStyles(({ colors, radius, spacing, size }) => ({
  // As tall as a finger needs, in a line that is lower.
  pool: { minHeight: size.touchMin, marginVertical: -12, flexDirection: 'row', alignItems: 'center', gap: spacing.xs },
  original: { minHeight: 52, marginTop: -spacing.sm, flexDirection: 'row', alignItems: 'center', gap: spacing.md },
  fill: { flex: 1 },
  rule: { height: 1, marginTop: -spacing.sm, marginBottom: spacing.xs, backgroundColor: colors.hairline },
  source: { minHeight: 60, marginTop: -spacing.sm, flexDirection: 'row', alignItems: 'center', gap: 14 },
  sign: {
    width: size.touchMin,
    height: size.touchMin,
    borderRadius: 14,
    alignItems: 'center',
    justifyContent: 'center',
    backgroundColor: colors.inputFill,
  },
  // With large letters the hint goes below the name.
  words: { flex: 1, flexDirection: 'row', flexWrap: 'wrap', alignItems: 'center', justifyContent: 'space-between', columnGap: spacing.md },
  name: { fontWeight: '600' },
  cancel: { minHeight: 48, marginTop: 36, borderRadius: radius.pill },
}));
