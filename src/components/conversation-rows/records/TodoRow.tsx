import { memo } from 'react';
import { View } from 'react-native';
import type { TodoRow as Row } from '../../../features/control-plane/sessions/model/rows/chat-row';
import { useTheme } from '../../../theme/AppThemeProvider';
import { Text } from '../../ui/Text';
import { Plate } from '../RowPlates';
import { rowTexts as texts } from '../texts';
import { Track } from '../Track';

/** The assistant's to-do list as one call left it. */
export const TodoRow = memo(function TodoRow({ row }: { readonly row: Row }) {
  const { colors } = useTheme();
  const total = row.items.length;
  const done = row.items.filter(({ status }) => status === 'completed' || status === 'done').length;
  return (
    <View role="progressbar" aria-label={texts.todosSpoken(total, done)} aria-valuemin={0} aria-valuemax={total} aria-valuenow={done}>
      <Plate icon="check-square" color={colors.accentBright} end={<Track part={total === 0 ? 0 : done / total} style={{ width: 56 }} />}>
        <Text variant="line" numberOfLines={1} style={{ flex: 1 }}>
          {row.delta ?? texts.todos(total, done)}
        </Text>
      </Plate>
    </View>
  );
});
