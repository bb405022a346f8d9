import { memo, type ReactNode } from 'react';
import { View } from 'react-native';
import { useTheme } from '../../theme/AppThemeProvider';
import { makeStyles } from '../../theme/make-styles';
import { Icon } from '../ui/Icon';
import { Text } from '../ui/Text';
import { CodeBlock } from './CodeBlock';
import { InlineText } from './InlineText';
import { MathView, standsInText } from './MathView';
import { MermaidView } from './MermaidView';
import type { Block, Inline, ListItem } from './parse-markdown';
import { SaidPicture } from './SaidPicture';
import { TableBlock } from './TableBlock';
import { TASK } from './texts';

/** What is nested deeper moves no further to the right: there would be no room left for its words. */
const DEEPEST = 6;

interface MarkdownBlocksProps {
  readonly blocks: readonly Block[];
  /** In so many lists and quotes. */
  readonly depth?: number;
}

/** One below the other. A block is known by place and kind alone, so that it grows instead of being built anew. */
export function MarkdownBlocks({ blocks, depth = 0 }: MarkdownBlocksProps) {
  return blocks.map((block, index) => <BlockView key={`${block.kind}${index}`} block={block} depth={depth} />);
}

const BlockView = memo(function BlockView({ block, depth }: { readonly block: Block; readonly depth: number }): ReactNode {
  const styles = useStyles();
  switch (block.kind) {
    case 'paragraph':
      return <Paragraph content={block.content} />;
    case 'heading':
      return (
        <Text
          variant={block.level === 1 ? 'title' : 'reading'}
          role="heading"
          aria-level={block.level}
          style={[styles.heading, block.level < 3 && styles.strong]}
        >
          <InlineText content={block.content} />
        </Text>
      );
    case 'code':
      return <CodeBlock text={block.text} />;
    case 'plain':
      return <Text variant="reading">{block.text}</Text>;
    case 'diagram':
      return <MermaidView key={block.open ? 'open' : block.source} {...block} />;
    case 'list':
      return (
        <View role="list" style={[styles.list, depth >= DEEPEST && styles.back]}>
          {block.items.map((item, index) => (
            <ListItemView key={index} item={item} depth={depth + 1} sign={block.first === undefined ? '•' : `${block.first + index}.`} />
          ))}
        </View>
      );
    case 'quote':
      return (
        <View style={depth < DEEPEST && styles.quote}>
          <MarkdownBlocks blocks={block.blocks} depth={depth + 1} />
        </View>
      );
    case 'table':
      return <TableBlock {...block} />;
    case 'rule':
      return <View role="separator" style={styles.rule} />;
  }
});

type DrawnPiece = Extract<Inline, { readonly kind: 'picture' | 'formula' }>;

const hasOwnLine = (piece: Inline): piece is DrawnPiece =>
  typeof piece === 'object' && (piece.kind === 'picture' || (piece.kind === 'formula' && !standsInText(piece.text)));

/** A picture stands on a line of its own, wherever the text has it, and so does a formula that finds no room among the words. */
function Paragraph({ content }: { readonly content: readonly Inline[] }) {
  const pieces: (Inline[] | DrawnPiece)[] = [[]];
  for (const piece of content) {
    const run = pieces.at(-1);
    if (hasOwnLine(piece)) pieces.push(piece, []);
    else if (Array.isArray(run)) {
      const begun = run.length === 0 && typeof piece === 'string' ? piece.trimStart() : piece;
      if (begun !== '') run.push(begun);
    }
  }
  return pieces.map((piece, index) => {
    if (!Array.isArray(piece))
      return piece.kind === 'picture' ? <SaidPicture key={index} {...piece} /> : <MathView key={index} {...piece} />;
    if (piece.length === 0) return null;
    return (
      <Text key={index} variant="reading">
        <InlineText content={piece} />
      </Text>
    );
  });
}

interface ListItemViewProps {
  readonly item: ListItem;
  readonly sign: string;
  readonly depth: number;
}

const ListItemView = memo(function ListItemView({ item, sign, depth }: ListItemViewProps) {
  const styles = useStyles();
  const { colors } = useTheme();
  return (
    <View role="listitem" style={styles.item}>
      {item.done === undefined ? (
        <Text variant="reading" tone="quiet" style={styles.sign}>
          {sign}
        </Text>
      ) : (
        <View accessible role="checkbox" aria-label={TASK} aria-checked={item.done} aria-disabled tabIndex={-1} style={styles.tick}>
          <Icon name={item.done ? 'check-square' : 'square'} size={16} color={colors.text2} />
        </View>
      )}
      <View style={styles.fill}>
        <MarkdownBlocks blocks={item.blocks} depth={depth} />
      </View>
    </View>
  );
});

const useStyles = makeStyles(({ colors, spacing, radius }) => ({
  heading: { marginTop: 6, fontWeight: '600' },
  strong: { fontWeight: '700' },
  list: { gap: spacing.xs },
  back: { marginLeft: -(spacing.lg + spacing.sm) },
  item: { flexDirection: 'row', gap: spacing.sm },
  sign: { minWidth: spacing.lg, textAlign: 'right', fontVariant: ['tabular-nums'] },
  tick: { height: 23, justifyContent: 'center' },
  fill: { flex: 1, minWidth: 0, gap: spacing.xs },
  quote: {
    gap: spacing.sm,
    paddingVertical: spacing.sm,
    paddingHorizontal: spacing.md,
    borderLeftWidth: 3,
    borderLeftColor: colors.accent,
    borderTopRightRadius: radius.sm,
    borderBottomRightRadius: radius.sm,
    backgroundColor: colors.bgPanel2,
  },
  rule: { height: 1, marginVertical: spacing.xs, backgroundColor: colors.hairlineStrong },
}));
