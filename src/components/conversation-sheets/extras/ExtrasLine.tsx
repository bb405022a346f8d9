import type { ReactNode } from 'react';
import { View } from 'react-native';
import { useTheme } from '../../../theme/AppThemeProvider';
import { makeStyles } from '../../../theme/make-styles';
import { Icon } from '../../ui/Icon';
import type { IconName } from '../../ui/icon-shapes';
import { Spoken } from '../../ui/Spoken';
import { Tag } from '../../ui/Tag';
import { Text } from '../../ui/Text';

interface ExtrasLineProps {
  readonly icon: IconName;
  readonly color?: string;
  /** Nothing is left to do about it. */
  readonly done?: boolean;
  /** What sign and colour say. */
  readonly state?: string;
  readonly first: boolean;
  readonly tag?: string;
  readonly children: string;
}

/** Sign, up to two lines of text, and how it stands. */
export function ExtrasLine({ icon, color, done = false, state, first, tag, children }: ExtrasLineProps) {
  const styles = useStyles();
  const { ink } = useTheme();
  return (
    <View accessible style={[styles.line, !first && styles.divided]}>
      <Icon name={icon} size={18} color={color ?? ink.faint} />
      <Text variant="reading" numberOfLines={2} tone={done ? 'faint' : 'plain'} style={[styles.text, done && styles.done]}>
        {children}
      </Text>
      {state !== undefined && <Spoken>{state}</Spoken>}
      {tag !== undefined && <Tag text={tag} />}
    </View>
  );
}

export const NothingHere = ({ children }: { readonly children: ReactNode }) => (
  <Text tone="faint" style={{ textAlign: 'center', paddingVertical: 24 }}>
    {children}
  </Text>
);

const useStyles = makeStyles(({ colors, spacing }) => ({
  line: { minHeight: 48, flexDirection: 'row', alignItems: 'center', gap: spacing.md, paddingVertical: spacing.sm },
  divided: { borderTopWidth: 1, borderTopColor: colors.hairline },
  text: { flex: 1, minWidth: 0 },
  done: { textDecorationLine: 'line-through' },
}));
