import { View } from 'react-native';
import type { MobileModelInfo, ModelSelection } from '../../../shared/agent-contract/mobile-sync/catalog';
import { useTheme } from '../../theme/AppThemeProvider';
import { makeStyles } from '../../theme/make-styles';
import { Icon } from '../ui/Icon';
import { Pressable } from '../ui/Pressable';
import { Tag } from '../ui/Tag';
import { Text } from '../ui/Text';
import { abilitiesOf } from './model-list';
import { modelTexts as texts } from './texts';

export interface ModelRowProps {
  readonly model: MobileModelInfo;
  /** Tokens a minute. */
  readonly speed: number | undefined;
  readonly chosen: boolean;
  readonly disabled: boolean;
  readonly onChoose: (model: ModelSelection) => void;
}

/** A model: its name, and below it what it can do. */
export function ModelRow({ model, speed, chosen, disabled, onChoose }: ModelRowProps) {
  const styles = useStyles();
  const { colors } = useTheme();
  const { tags, context, spoken } = abilitiesOf(model, speed);
  return (
    <Pressable
      role="button"
      aria-label={texts.choose(model.label)}
      aria-selected={chosen}
      disabled={disabled}
      onPress={() => {
        onChoose({ providerId: model.providerId, modelId: model.modelId });
      }}
      style={({ pressed }) => [styles.row, chosen && styles.chosen, pressed && styles.pressed, disabled && styles.resting]}
    >
      <View style={styles.words}>
        <Text tone={chosen ? 'accent' : 'plain'} numberOfLines={1} style={styles.name}>
          {model.label}
        </Text>
        <View style={styles.abilities}>
          {tags.map((tag) => (
            <Tag key={tag} text={tag} />
          ))}
          <Text variant="caption" tone="quiet" aria-label={spoken}>
            {context}
          </Text>
        </View>
      </View>
      {chosen && <Icon name="check" size={20} color={colors.accentBright} />}
    </Pressable>
  );
}

const useStyles = makeStyles(({ colors, spacing, radius }) => ({
  row: {
    minHeight: 56,
    flexDirection: 'row',
    alignItems: 'center',
    gap: spacing.md,
    marginHorizontal: spacing.sm,
    paddingHorizontal: spacing.md,
    paddingVertical: spacing.sm,
    borderRadius: radius.lg,
  },
  chosen: { backgroundColor: colors.accentSoft },
  pressed: { backgroundColor: colors.inputFill },
  resting: { opacity: 0.5 },
  words: { flex: 1, minWidth: 0, gap: spacing.xs },
  name: { fontWeight: '600' },
  abilities: { flexDirection: 'row', flexWrap: 'wrap', alignItems: 'center', gap: 6 },
}));
