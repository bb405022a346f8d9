import { useState } from 'react';
import { View } from 'react-native';
import type { MobileProviderSummary } from '../../../shared/agent-contract/mobile-sync/catalog';
import { useTheme } from '../../theme/AppThemeProvider';
import { makeStyles } from '../../theme/make-styles';
import { Chevron } from '../ui/Chevron';
import { Fold } from '../ui/Fold';
import { IconButton } from '../ui/IconButton';
import { Pressable } from '../ui/Pressable';
import { useRowStyles } from '../ui/rows/use-row-styles';
import { Spinner } from '../ui/Spinner';
import { StatusDot } from '../ui/StatusDot';
import { Text } from '../ui/Text';
import { TickBox } from '../ui/TickBox';
import { useIsRoomy } from '../ui/use-is-roomy';
import { type OfferedModel } from './provider-records';
import { refusalText } from './refusal-text';
import { customTexts as texts } from './texts';
import { useCustomProvider, type CustomProviderWork } from './use-custom-provider';

interface CustomProviderProps extends CustomProviderWork {
  readonly provider: MobileProviderSummary;
  readonly first: boolean;
  readonly connected: boolean;
}

/** A provider that the user has added: which of its models the computer offers. Each choice is written at once. */
export function CustomProvider({ provider, first, connected, selecting, refreshing, tell }: CustomProviderProps) {
  const { id, name, modelCount } = provider;
  const styles = useStyles();
  const rows = useRowStyles();
  const { colors } = useTheme();
  const isRoomy = useIsRoomy();
  const [open, setOpen] = useState(false);
  const { models, isRemoving, select, refresh, askToRemove } = useCustomProvider(provider, open, { selecting, refreshing, tell });
  return (
    <View style={!first && rows.divided}>
      <View style={[styles.head, !isRoomy && styles.stacked, !connected && rows.disabled]}>
        <Pressable
          role="button"
          aria-label={name}
          aria-expanded={open}
          disabled={!connected}
          onPress={() => {
            setOpen(!open);
          }}
          style={[styles.main, !isRoomy && styles.whole]}
        >
          <View style={styles.column}>
            <StatusDot tone="ok" />
          </View>
          <View style={styles.words}>
            <Text style={styles.name}>{name}</Text>
            <Text variant="caption" tone="quiet" numberOfLines={1}>
              {texts.provider(id, modelCount)}
            </Text>
          </View>
          <Chevron open={open} size={18} color={colors.text3} />
        </Pressable>
        <IconButton
          icon="refresh"
          size={18}
          color={colors.text2}
          label={texts.refresh}
          busy={refreshing.busy === id}
          disabled={!connected || refreshing.busy !== null}
          onPress={refresh}
        />
        <IconButton
          icon="trash"
          size={18}
          color={colors.text2}
          label={texts.remove}
          busy={isRemoving}
          disabled={!connected || isRemoving}
          onPress={askToRemove}
        />
      </View>
      <Fold open={open} style={styles.panel}>
        <Text variant="caption" tone={models.error === null ? 'faint' : 'danger'} style={styles.sum}>
          {models.error !== null
            ? refusalText(models.error)
            : models.entries === null
              ? texts.reading
              : texts.selected(models.entries.filter(({ selected }) => selected).length, models.entries.length)}
        </Text>
        {models.entries?.map((model) => (
          <ModelChoice
            key={model.id}
            model={model}
            busy={selecting.busy === `${id}/${model.id}`}
            disabled={!connected || selecting.busy !== null}
            onPress={() => {
              select(model);
            }}
          />
        ))}
      </Fold>
    </View>
  );
}

interface ModelChoiceProps {
  readonly model: OfferedModel;
  readonly busy: boolean;
  readonly disabled: boolean;
  readonly onPress: () => void;
}

/** The box shows a new state only when the computer has it. */
function ModelChoice({ model: { id, label, selected }, busy, disabled, onPress }: ModelChoiceProps) {
  const styles = useStyles();
  return (
    <Pressable
      role="checkbox"
      aria-label={label === '' ? id : `${id}，${label}`}
      aria-checked={selected}
      aria-busy={busy}
      disabled={disabled}
      onPress={onPress}
      style={styles.model}
    >
      <View style={styles.column}>{busy ? <Spinner size={20} /> : <TickBox ticked={selected} />}</View>
      <View style={styles.words}>
        <Text variant="line" numberOfLines={1} style={styles.id}>
          {id}
        </Text>
        {label !== '' && (
          <Text variant="caption" tone="quiet" numberOfLines={1}>
            {label}
          </Text>
        )}
      </View>
    </Pressable>
  );
}

const useStyles = makeStyles(({ spacing, monoFont }) => ({
  head: { minHeight: 60, flexDirection: 'row', alignItems: 'center', paddingRight: spacing.xs },
  stacked: { flexWrap: 'wrap', justifyContent: 'flex-end' },
  whole: { flexBasis: '100%' },
  main: {
    flex: 1,
    minWidth: 0,
    minHeight: 60,
    flexDirection: 'row',
    alignItems: 'center',
    gap: spacing.md,
    paddingLeft: spacing.lg,
    paddingVertical: spacing.sm,
  },
  column: { width: 34, alignItems: 'center' },
  words: { flex: 1, minWidth: 0 },
  name: { fontWeight: '500' },
  panel: { paddingBottom: spacing.sm },
  sum: { paddingLeft: 62, paddingRight: spacing.lg, paddingBottom: spacing.xs },
  model: { minHeight: 48, flexDirection: 'row', alignItems: 'center', gap: spacing.md, paddingHorizontal: spacing.lg },
  id: { fontFamily: monoFont },
}));
