// What the list of a conversation is made of: a row is one item, a long answer several, and the line of what goes on is the last.
// An item that did not change is the very object of the time before.
import { textPieces } from '../../../../lib/text-pieces';
import type { ChatRow } from '../../../features/control-plane/sessions/model/rows/chat-row';
import type { AnswerPart } from '../../conversation-rows/AssistantRow';
import { cutMarkdown, type MarkdownParts } from '../../rich-text/cut-markdown';
import { isHeavy } from '../../rich-text/is-heavy';
import { wholeFormulas } from '../../rich-text/whole-formulas';

interface RowItem {
  readonly id: string;
  readonly row: ChatRow;
  readonly part?: AnswerPart;
  /** Between it and the item above. */
  readonly space: number;
}

export type ConversationItem = RowItem | { readonly id: typeof TAIL_ID; readonly space: number };

const TAIL_ID = '__tail__';

interface RowItems {
  readonly row: ChatRow;
  readonly cut?: MarkdownParts;
  readonly items: readonly RowItem[];
}

interface ConversationItems {
  readonly byId: ReadonlyMap<string, RowItems>;
  readonly items: readonly ConversationItem[];
}

export const NO_ITEMS: ConversationItems = { byId: new Map(), items: [] };

const GAP = 12;
/** Lines of work are as high as a finger needs; what they draw of it needs less. */
const isWork = (row: ChatRow | undefined) => row?.kind === 'tool-group' || row?.kind === 'task-spawn';

export function conversationItems(rows: readonly ChatRow[], hasTail: boolean, before: ConversationItems): ConversationItems {
  const byId = new Map<string, RowItems>();
  const items: ConversationItem[] = [];
  for (const [index, row] of rows.entries()) {
    const above = rows[index - 1];
    // The first one has it too: older rows may join above, and nothing is to move then.
    const space = GAP - (isWork(row) ? 8 : 0) - (isWork(above) ? 8 : 0);
    const known = before.byId.get(row.id);
    const made = known?.row === row && known.items[0]?.space === space ? known : itemsOf(row, Math.max(0, space), known);
    byId.set(row.id, made);
    items.push(...made.items);
  }
  if (hasTail) items.push(TAIL);
  return { byId, items };
}

// It brings its own space, which closes with it.
const TAIL: ConversationItem = { id: TAIL_ID, space: 0 };

function itemsOf(row: ChatRow, space: number, known: RowItems | undefined): RowItems {
  if (row.kind !== 'assistant') return { row, items: [{ id: row.id, row, space }] };
  const cut = cutMarkdown(wholeFormulas(row.text), known?.cut);
  const parts = cut.parts.flatMap(({ text }): readonly Pick<AnswerPart, 'text' | 'plain'>[] =>
    isHeavy(text) ? textPieces(text).map((piece) => ({ text: piece, plain: true })) : [{ text }],
  );
  const last = parts.length - 1;
  const items = parts.map((one, index): RowItem => {
    const part = { ...one, definitions: cut.definitions, first: index === 0, last: index === last };
    const same = known?.items[index];
    // Only the last piece shows anything of the row besides the text.
    if (!part.last && same?.space === (index === 0 ? space : 0) && same.part && isSamePart(same.part, part)) return same;
    return { id: index === 0 ? row.id : `${row.id}#${index}`, row, part, space: index === 0 ? space : 0 };
  });
  return { row, cut, items };
}

const isSamePart = (a: AnswerPart, b: AnswerPart) =>
  a.text === b.text && a.plain === b.plain && a.definitions === b.definitions && a.first === b.first && a.last === b.last;
