import { memo } from 'react';
import { ScrollView, useWindowDimensions, View, type TextStyle } from 'react-native';
import { makeStyles } from '../../theme/make-styles';
import { Text } from '../ui/Text';
import { columnWidths } from './column-widths';
import { InlineText } from './InlineText';
import type { Block, Inline } from './parse-markdown';

const LETTER = 13;
const GAP = 12;

export function TableBlock({ align, rows }: Extract<Block, { kind: 'table' }>) {
  const styles = useStyles();
  const { fontScale } = useWindowDimensions();
  const widths = columnWidths(rows).map((letters) => Math.ceil(letters * LETTER * fontScale) + GAP);
  return (
    <ScrollView horizontal showsHorizontalScrollIndicator={false} keyboardShouldPersistTaps="handled" style={styles.block}>
      <View role="table">
        {rows.map((cells, at) => (
          <View key={at} role="row" style={styles.row}>
            {cells.map((content, column) => (
              <Cell key={column} content={content} width={widths[column] ?? 0} align={align[column]} isHead={at === 0} />
            ))}
          </View>
        ))}
      </View>
    </ScrollView>
  );
}

interface CellProps {
  readonly content: readonly Inline[];
  readonly width: number;
  readonly align: TextStyle['textAlign'];
  readonly isHead: boolean;
}

/** A table grows row by row: what stands already is not drawn again. */
const Cell = memo(function Cell({ content, width, align, isHead }: CellProps) {
  const styles = useStyles();
  return (
    <View role={isHead ? 'columnheader' : 'cell'} style={[styles.cell, isHead && styles.head, { width }]}>
      <Text variant={isHead ? 'caption' : 'line'} tone={isHead ? 'quiet' : 'plain'} style={[isHead && styles.title, { textAlign: align }]}>
        <InlineText content={content} />
      </Text>
    </View>
  );
});

const useStyles = makeStyles(() => ({
  block: { flexGrow: 0 },
  row: { flexDirection: 'row' },
  cell: { paddingVertical: 5, paddingRight: GAP },
  head: { paddingTop: 2, paddingBottom: 3 },
  title: { fontWeight: '600' },
}));
