import { useState } from 'react';
import { MarkdownBlocks } from './MarkdownBlocks';
import type { Block } from './parse-markdown';
import { NO_MARKDOWN, readMarkdown } from './read-markdown';

interface MarkdownProps {
  readonly text: string;
  /** The lines of the whole answer that say where links lead. */
  readonly definitions: string;
  /** More text is coming. */
  readonly growing?: boolean;
}

/** What stands there as it was written is one text, however many parts it would have had. */
function joined(blocks: readonly Block[]): readonly Block[] {
  const drawn: Block[] = [];
  for (const block of blocks) {
    const last = drawn.at(-1);
    if (block.kind === 'plain' && last?.kind === 'plain') drawn[drawn.length - 1] = { kind: 'plain', text: `${last.text}\n${block.text}` };
    else drawn.push(block);
  }
  return drawn;
}

/** A text of the assistant. The view around it sets the space between its blocks. */
export function Markdown({ text, definitions, growing = false }: MarkdownProps) {
  const [known, setKnown] = useState({ growing, read: readMarkdown(text, definitions, growing, NO_MARKDOWN) });
  let { read } = known;
  if (read.text !== text || read.definitions !== definitions || known.growing !== growing) {
    read = readMarkdown(text, definitions, growing, read);
    setKnown({ growing, read });
  }
  return <MarkdownBlocks blocks={joined(read.blocks)} />;
}
