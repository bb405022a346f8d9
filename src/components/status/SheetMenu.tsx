import { View } from 'react-native';
import { useTheme } from '../../theme/AppThemeProvider';
import { makeStyles } from '../../theme/make-styles';
import { Button } from '../ui/Button';
import { Icon } from '../ui/Icon';
import type { IconName } from '../ui/icon-shapes';
import { Pressable } from '../ui/Pressable';
import { Text } from '../ui/Text';
import { SheetModal } from './SheetModal';
import { statusTexts } from './texts';

interface SheetMenuAction {
  readonly key: string;
  readonly label: string;
  readonly icon?: IconName;
  /** It destroys something. */
  readonly danger?: boolean;
  readonly disabled?: boolean;
  readonly onPress: () => void;
}

interface SheetMenuProps {
  readonly title: string;
  readonly actions: readonly SheetMenuAction[];
  readonly onClose: () => void;
}

/** What can be done here, one line each. It is gone before the chosen one begins. */
export function SheetMenu({ title, actions, onClose }: SheetMenuProps) {
  const styles = useStyles();
  const { colors, ink } = useTheme();
  return (
    <SheetModal quiet title={title} beside={statusTexts.closeMenu} onClose={onClose}>
      <View role="menu">
        {actions.map(({ key, label, icon, danger = false, disabled = false, onPress }) => (
          <Pressable
            key={key}
            role="menuitem"
            aria-label={label}
            disabled={disabled}
            onPress={() => {
              onClose();
              onPress();
            }}
            style={[styles.action, disabled && styles.disabled]}
          >
            {icon !== undefined && <Icon name={icon} size={17} color={danger ? ink.danger : colors.text2} />}
            <Text variant="reading" tone={danger ? 'danger' : 'plain'}>
              {label}
            </Text>
          </Pressable>
        ))}
      </View>
      <View style={styles.end}>
        <Button kind="plain" size="large" label={statusTexts.cancel} onPress={onClose} />
      </View>
    </SheetModal>
  );
}

const useStyles = makeStyles(({ colors, spacing }) => ({
  action: { minHeight: 52, flexDirection: 'row', alignItems: 'center', gap: spacing.lg },
  disabled: { opacity: 0.4 },
  end: { paddingTop: spacing.sm, borderTopWidth: 1, borderTopColor: colors.hairline },
}));
