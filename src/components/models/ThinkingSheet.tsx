import { HOME_THINKING_LEVELS, isSameModel } from '../../../shared/agent-contract/home-defaults';
import type { ModelSelection } from '../../../shared/agent-contract/mobile-sync/catalog';
import { useTheme } from '../../theme/AppThemeProvider';
import { makeStyles } from '../../theme/make-styles';
import { useOrvoStore } from '../shell/app-core';
import { useOpenModal } from '../shell/use-open-modal';
import { SheetModal } from '../status/SheetModal';
import { Icon } from '../ui/Icon';
import { Pressable } from '../ui/Pressable';
import { Text } from '../ui/Text';
import { modelTexts as texts } from './texts';
import { useFreshCatalog } from './use-fresh-catalog';

interface ThinkingSheetProps {
  /** Whose levels they are. */
  readonly model: ModelSelection | null;
  readonly currentLevel: string;
  readonly onClose: () => void;
  readonly onChoose: (level: string) => void;
}

/** The thinking levels of a model, to choose one. */
export function ThinkingSheet({ model, currentLevel, onClose, onChoose }: ThinkingSheetProps) {
  useOpenModal('thinking');
  const hasFailed = useFreshCatalog() !== null;
  const isAwaited = useOrvoStore(({ agentCatalog }) => agentCatalog === null) && !hasFailed;
  const known = useOrvoStore(
    ({ agentCatalog }) => agentCatalog?.models.find((one) => isSameModel(one, model))?.capabilities.reasoningLevels,
  );
  return (
    <SheetModal title={texts.levels} beside={texts.closeLevels} onClose={onClose} most="64%">
      {known === undefined ? (
        <Text tone="quiet">{isAwaited ? texts.preparingLevels : texts.thinkingUnsure}</Text>
      ) : (
        HOME_THINKING_LEVELS.filter((level) => level === 'off' || known.includes(level)).map((level) => (
          // A level that this model does not have counts for none.
          <Level key={level} level={level} chosen={level === (known.includes(currentLevel) ? currentLevel : 'off')} onChoose={onChoose} />
        ))
      )}
    </SheetModal>
  );
}

interface LevelProps {
  readonly level: string;
  readonly chosen: boolean;
  readonly onChoose: (level: string) => void;
}

function Level({ level, chosen, onChoose }: LevelProps) {
  const styles = useStyles();
  const { colors } = useTheme();
  return (
    <Pressable
      role="button"
      aria-label={texts.level(level)}
      aria-selected={chosen}
      onPress={() => {
        onChoose(level);
      }}
      style={[styles.level, chosen && styles.chosen]}
    >
      <Text variant="reading" tone={chosen ? 'accent' : 'plain'} style={styles.name}>
        {level}
      </Text>
      {chosen && <Icon name="check" size={20} color={colors.accentBright} />}
    </Pressable>
  );
}

const useStyles = makeStyles(({ colors, spacing, radius, size, monoFont }) => ({
  level: {
    minHeight: size.touchMin + 4,
    marginHorizontal: -spacing.md,
    marginVertical: -spacing.xs,
    paddingHorizontal: spacing.md,
    flexDirection: 'row',
    alignItems: 'center',
    borderRadius: radius.lg,
  },
  chosen: { backgroundColor: colors.accentSoft },
  name: { flex: 1, fontFamily: monoFont },
}));
