import type { ReactNode } from 'react';
import { useTheme } from '../../theme/AppThemeProvider';
import { Icon } from '../ui/Icon';
import { ListRow, type ListRowProps } from '../ui/ListRow';
import { Text } from '../ui/Text';

interface ProfileRowProps extends Pick<ListRowProps, 'icon' | 'title' | 'subtitle' | 'onPress' | 'disabled' | 'first' | 'children'> {
  /** How the setting stands. */
  readonly value?: string;
  /** Shown in place of the value, which is still read aloud. */
  readonly right?: ReactNode;
}

/** One setting: its name, how it stands and, when it can be pressed, an arrow. */
export function ProfileRow({ value = '', right, ...row }: ProfileRowProps) {
  const { colors } = useTheme();
  const shownValue = value !== '' && (
    <Text variant="label" tone="quiet" numberOfLines={1} style={{ maxWidth: '42%', fontWeight: '400' }}>
      {value}
    </Text>
  );
  return (
    <ListRow
      {...row}
      spoken={value === '' ? row.title : `${row.title}，当前 ${value}`}
      right={
        <>
          {right ?? shownValue}
          {row.onPress !== undefined && <Icon name="chevron-right" size={18} color={colors.text3} />}
        </>
      }
    />
  );
}
