import { ScrollView, useWindowDimensions, View } from 'react-native';
import { makeStyles } from '../../theme/make-styles';
import { Text } from '../ui/Text';
import { columnWidths } from './column-widths';
import { InlineText } from './InlineText';
import type { Block } from './parse-markdown';

const LETTER = 13;
const GAP = 12;

export function TableBlock({ align, rows }: Extract<Block, { kind: 'table' }>) {
  const styles = useStyles();
  const { fontScale } = useWindowDimensions();
  const widths = columnWidths(rows).map((letters) => Math.ceil(letters * LETTER * fontScale) + GAP);
  return (
    <ScrollView horizontal showsHorizontalScrollIndicator={false} style={styles.block}>
      <View role="table">
        {rows.map((cells, at) => (
          <View key={at} role="row" style={styles.row}>
            {cells.map((content, column) => (
              <View
                key={column}
                role={at === 0 ? 'columnheader' : 'cell'}
                style={[styles.cell, at === 0 && styles.head, { width: widths[column] }]}
              >
                <Text
                  variant={at === 0 ? 'caption' : 'line'}
                  tone={at === 0 ? 'quiet' : 'plain'}
                  style={[at === 0 && styles.title, { textAlign: align[column] }]}
                >
                  <InlineText content={content} />
                </Text>
              </View>
            ))}
          </View>
        ))}
      </View>
    </ScrollView>
  );
}

const useStyles = makeStyles(() => ({
  block: { flexGrow: 0 },
  row: { flexDirection: 'row' },
  cell: { paddingVertical: 5, paddingRight: GAP },
  head: { paddingTop: 2, paddingBottom: 3 },
  title: { fontWeight: '600' },
}));
