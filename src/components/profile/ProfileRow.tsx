import { useTheme } from '../../theme/AppThemeProvider';
import { Icon } from '../ui/Icon';
import { ListRow, type ListRowProps } from '../ui/ListRow';
import { Text } from '../ui/Text';

interface ProfileRowProps extends Pick<ListRowProps, 'icon' | 'title' | 'subtitle' | 'onPress' | 'first'> {
  /** How it stands. */
  readonly value?: string;
}

/** Leads to a page or a dialog, and says how that stands. */
export function ProfileRow({ value = '', ...row }: ProfileRowProps) {
  const { colors } = useTheme();
  return (
    <ListRow
      {...row}
      spoken={value === '' ? row.title : `${row.title}，当前 ${value}`}
      right={
        <>
          {value !== '' && (
            <Text variant="line" tone="quiet" numberOfLines={1} style={{ maxWidth: '42%' }}>
              {value}
            </Text>
          )}
          <Icon name="chevron-right" size={18} color={colors.text3} />
        </>
      }
    />
  );
}
