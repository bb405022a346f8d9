import type { StyleProp, TextStyle } from 'react-native';
import { asWritten } from '../../../../lib/as-written';
import type { AskHtmlSpan } from '../../../features/control-plane/prompts/model/ask/ask-html-document';
import { makeStyles } from '../../../theme/make-styles';
import { Text } from '../../ui/Text';

interface SpanTextProps {
  readonly spans: readonly AskHtmlSpan[];
  readonly heading?: boolean;
  readonly style: StyleProp<TextStyle>;
}

/** One text of differently written pieces, which keep their line breaks. It is read before something is decided. */
export function SpanText({ spans, heading = false, style }: SpanTextProps) {
  const styles = useStyles();
  return (
    <Text {...(heading ? { role: 'heading' } : {})} style={style}>
      {spans.map(({ text, style: look }, at) =>
        look === undefined ? (
          asWritten(text)
        ) : (
          <Text key={at} style={[style, styles[look]]}>
            {asWritten(text)}
          </Text>
        ),
      )}
    </Text>
  );
}

const useStyles = makeStyles(({ colors, fontSize, monoFont }) => ({
  strong: { fontWeight: '700', color: colors.text1 },
  em: { fontStyle: 'italic' },
  code: { fontFamily: monoFont, fontSize: fontSize.sm, color: colors.accentBright },
}));
