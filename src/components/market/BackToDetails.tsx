import type { ReactNode } from 'react';
import { View } from 'react-native';
import { useTheme } from '../../theme/AppThemeProvider';
import { makeStyles } from '../../theme/make-styles';
import { Icon } from '../ui/Icon';
import { Pressable } from '../ui/Pressable';
import { Text } from '../ui/Text';
import { menuTexts as texts } from './texts';

/** Above the menu's other views. */
export function BackToDetails({ onPress, children }: { readonly onPress: () => void; readonly children?: ReactNode }) {
  const styles = useStyles();
  const { colors } = useTheme();
  return (
    <View style={styles.line}>
      <Pressable role="button" onPress={onPress} style={styles.back}>
        <Icon name="chevron-left" size={17} color={colors.accentBright} />
        <Text variant="label" tone="accent">
          {texts.toDetails}
        </Text>
      </Pressable>
      {children}
    </View>
  );
}

const useStyles = makeStyles(({ size }) => ({
  line: { flexDirection: 'row', alignItems: 'center', justifyContent: 'space-between' },
  back: { minHeight: size.touchMin, flexDirection: 'row', alignItems: 'center', gap: 6, marginLeft: -4 },
}));
