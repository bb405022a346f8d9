import { Fragment, memo, type ReactNode } from 'react';
import { ScrollView, View, type StyleProp, type TextStyle } from 'react-native';
import { whatFits } from '../../../../lib/most-drawn';
import type { AskHtmlBlock, AskHtmlDocument, AskHtmlSpan } from '../../../features/control-plane/prompts/model/ask/ask-html-document';
import { makeStyles } from '../../../theme/make-styles';
import { CodeText } from '../../ui/CodeText';
import { Text } from '../../ui/Text';
import { effortOf, plainText, textOf } from './ask-block-text';
import { AskImage, AskSvg } from './AskPictures';
import { AskTable } from './AskTable';
import { LongText } from './LongText';
import { SpanText } from './SpanText';

interface AskHtmlContentProps {
  readonly document: AskHtmlDocument;
  /** Draws the field of that name; the title is that of the section around it. */
  readonly renderField: (name: string, sectionTitle: string) => ReactNode;
}

/** A form as the assistant has laid it out. Nothing in it is run, and nothing is taken for markup but drawings that have been checked. */
export function AskHtmlContent({ document, renderField }: AskHtmlContentProps) {
  const styles = useStyles();
  const all = document.sections.flatMap(({ title, blocks }) => [title, ...blocks]);
  const fits = new Map(whatFits(all, effortOf).map((isDrawn, at) => [all[at], isDrawn]));
  return (
    <View style={styles.document}>
      {document.sections.map(({ title, fieldset, blocks }, place) => {
        const name = textOf(title);
        return (
          <View key={place} style={[styles.section, fieldset && styles.framed]}>
            {title.length > 0 && <SpanText spans={fits.get(title) === true ? title : [{ text: name }]} heading style={styles.heading} />}
            {blocks.map((block, at) => {
              if (block.kind === 'field') return <Fragment key={at}>{renderField(block.name, name)}</Fragment>;
              if (fits.get(block) === true) return <AskBlock key={at} block={block} />;
              return (
                <LongText key={at} style={styles.words}>
                  {plainText(block)}
                </LongText>
              );
            })}
          </View>
        );
      })}
    </View>
  );
}

type ReadOnlyBlock = Exclude<AskHtmlBlock, { readonly kind: 'field' }>;

/** Drawn once, whatever is written into the fields around it. */
const AskBlock = memo(function AskBlock({ block }: { readonly block: ReadOnlyBlock }) {
  const styles = useStyles();
  switch (block.kind) {
    case 'text':
      return <SpanText spans={block.spans} heading={block.heading} style={block.heading ? styles.heading : styles.words} />;
    case 'list':
      return <AskList {...block} style={styles.words} />;
    case 'pre':
      return (
        <ScrollView horizontal showsHorizontalScrollIndicator={false} style={styles.pre} contentContainerStyle={styles.preContent}>
          <CodeText variant="caption" style={styles.code}>
            {block.text}
          </CodeText>
        </ScrollView>
      );
    case 'table':
      return <AskTable {...block} />;
    case 'image':
      return <AskImage {...block} />;
    case 'svg':
      return <AskSvg {...block} />;
  }
});

interface AskListProps {
  readonly items: readonly (readonly AskHtmlSpan[])[];
  readonly ordered: boolean;
  readonly style: StyleProp<TextStyle>;
}

function AskList({ items, ordered, style }: AskListProps) {
  const styles = useStyles();
  return (
    <View role="list" style={styles.list}>
      {items.map((spans, at) => (
        <View key={at} role="listitem" style={styles.item}>
          <Text variant="line" tone="faint" style={styles.marker}>
            {ordered ? `${at + 1}.` : '•'}
          </Text>
          <SpanText spans={spans} style={[style, styles.itemWords]} />
        </View>
      ))}
    </View>
  );
}

const useStyles = makeStyles(({ panel, colors, fontSize, spacing, radius, monoFont }) => ({
  document: { gap: spacing.lg },
  section: { gap: spacing.md },
  framed: { ...panel, padding: spacing.md, borderRadius: radius.md },
  heading: { fontSize: fontSize.lg, lineHeight: 23, fontWeight: '700', color: colors.text1 },
  words: { fontSize: fontSize.md, lineHeight: 20, color: colors.text2 },
  list: { gap: spacing.xs },
  item: { flexDirection: 'row' },
  marker: { minWidth: 20, lineHeight: 20 },
  itemWords: { flex: 1, minWidth: 0 },
  pre: { flexGrow: 0, borderRadius: radius.sm, backgroundColor: colors.bgBase },
  preContent: { padding: 10 },
  code: { fontFamily: monoFont, letterSpacing: -0.2 },
}));
