import { memo } from 'react';
import { ScrollView, Text, View } from 'react-native';
import { asWritten } from '../../../lib/as-written';
import { makeStyles } from '../../theme/make-styles';

/** Long code that still grows is drawn anew only in its last piece. */
const LINES = 40;

export function CodeBlock({ text }: { readonly text: string }) {
  const styles = useStyles();
  const lines = text.split('\n');
  const pieces = Array.from({ length: Math.ceil(lines.length / LINES) }, (_, at) => lines.slice(at * LINES, (at + 1) * LINES).join('\n'));
  return (
    <ScrollView horizontal showsHorizontalScrollIndicator={false} style={styles.block} contentContainerStyle={styles.content}>
      <View>
        {pieces.map((piece, index) => (
          <CodeLines key={index} text={piece} />
        ))}
      </View>
    </ScrollView>
  );
}

const CodeLines = memo(function CodeLines({ text }: { readonly text: string }) {
  return <Text style={useStyles().code}>{asWritten(text)}</Text>;
});

const useStyles = makeStyles(({ colors, fontSize, monoFont, radius }) => ({
  block: { flexGrow: 0, borderRadius: radius.sm, backgroundColor: colors.bgBase },
  content: { padding: 10 },
  code: { fontFamily: monoFont, fontSize: fontSize.sm, lineHeight: 19, color: colors.text1 },
}));
