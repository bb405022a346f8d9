import { useState } from 'react';
import { MarkdownBlocks } from './MarkdownBlocks';
import { NO_MARKDOWN, readMarkdown } from './read-markdown';

interface MarkdownProps {
  readonly text: string;
  /** The lines of the whole answer that say where links lead. */
  readonly definitions: string;
  /** More text is coming. */
  readonly growing?: boolean;
}

/** A text of the assistant. The view around it sets the space between its blocks. */
export function Markdown({ text, definitions, growing = false }: MarkdownProps) {
  const [known, setKnown] = useState({ growing, read: readMarkdown(text, definitions, growing, NO_MARKDOWN) });
  let { read } = known;
  if (read.text !== text || read.definitions !== definitions || known.growing !== growing) {
    read = readMarkdown(text, definitions, growing, read);
    setKnown({ growing, read });
  }
  return <MarkdownBlocks blocks={read.blocks} />;
}
