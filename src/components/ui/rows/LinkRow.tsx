import { useTheme } from '../../../theme/AppThemeProvider';
import { Icon } from '../Icon';
import { Text } from '../Text';
import { useIsRoomy } from '../use-is-roomy';
import { ListRow, type ListRowProps } from './ListRow';

interface LinkRowProps extends Omit<ListRowProps, 'right'> {
  /** How it stands. */
  readonly value?: string;
}

/** Leads to a page or a dialog, and says how that stands. */
export function LinkRow({ value = '', spoken, ...row }: LinkRowProps) {
  const { colors } = useTheme();
  const isRoomy = useIsRoomy();
  return (
    <ListRow
      {...row}
      {...(!isRoomy && value !== '' && { subtitle: value })}
      spoken={spoken ?? (value === '' ? row.title : `${row.title}，当前 ${value}`)}
      right={
        <>
          {isRoomy && value !== '' && (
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
