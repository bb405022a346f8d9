import { memo } from 'react';
import { ScrollView, useWindowDimensions, View } from 'react-native';
import type { AskHtmlSpan } from '../../../features/control-plane/prompts/model/ask/ask-html-document';
import { makeStyles } from '../../../theme/make-styles';
import { useGrowing } from '../../page-work/use-growing';
import { SpanText } from './SpanText';

interface AskTableProps {
  readonly rows: readonly (readonly (readonly AskHtmlSpan[])[])[];
  readonly headerRows: number;
}

const NARROWEST = 110;
const WIDEST = 240;
const LETTER = 12;
const PADDING = 10;
const CELLS_AT_ONCE = 400;

/** Narrow letters take about half the room of a Chinese one. */
const lettersIn = (spans: readonly AskHtmlSpan[]) =>
  spans.reduce((sum, { text }) => sum + text.length - 0.4 * (text.match(/[\0-\u2e7f]/g)?.length ?? 0), 0);

/** Wider than the form it scrolls sideways, under the finger that touches it. */
export function AskTable({ rows, headerRows }: AskTableProps) {
  const styles = useStyles();
  const { fontScale } = useWindowDimensions();
  const columns = Math.max(0, ...rows.map((cells) => cells.length));
  const widths = Array.from({ length: columns }, (_, at) => {
    const letters = Math.max(...rows.map((cells) => lettersIn(cells[at] ?? [])));
    return Math.min(WIDEST, Math.max(NARROWEST, Math.ceil(letters * LETTER * fontScale) + 2 * PADDING));
  });
  const shown = useGrowing(rows.length, Math.ceil(CELLS_AT_ONCE / Math.max(1, columns)));
  return (
    <ScrollView horizontal showsHorizontalScrollIndicator={false} style={styles.scroll}>
      <View role="table" style={styles.table}>
        {rows.slice(0, shown).map((cells, place) => (
          <TableRow key={place} cells={cells} widths={widths} isHeader={place < headerRows} isFirst={place === 0} />
        ))}
      </View>
    </ScrollView>
  );
}

interface TableRowProps {
  readonly cells: readonly (readonly AskHtmlSpan[])[];
  readonly widths: readonly number[];
  readonly isHeader: boolean;
  readonly isFirst: boolean;
}

const TableRow = memo(function TableRow({ cells, widths, isHeader, isFirst }: TableRowProps) {
  const styles = useStyles();
  return (
    <View role="row" style={[styles.row, !isFirst && styles.divided, isHeader && styles.header]}>
      {cells.map((spans, at) => (
        <View key={at} role={isHeader ? 'columnheader' : 'cell'} style={[styles.cell, { width: widths[at] }]}>
          <SpanText spans={spans} style={isHeader ? styles.title : styles.words} />
        </View>
      ))}
    </View>
  );
});

const useStyles = makeStyles(({ colors, fontSize, radius }) => ({
  scroll: { flexGrow: 0 },
  table: { borderRadius: radius.sm, borderWidth: 1, borderColor: colors.hairlineStrong, overflow: 'hidden' },
  row: { flexDirection: 'row' },
  divided: { borderTopWidth: 1, borderTopColor: colors.hairline },
  header: { backgroundColor: colors.bgPanel2 },
  cell: { justifyContent: 'center', paddingVertical: 8, paddingHorizontal: PADDING },
  title: { fontSize: fontSize.sm, lineHeight: 17, fontWeight: '700', color: colors.text1 },
  words: { fontSize: fontSize.sm, lineHeight: 17, color: colors.text2 },
}));
