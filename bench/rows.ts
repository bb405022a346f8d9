// What a streamed piece of text costs in a long session. It must not cost more than in a short one.
import { applyEnvelope } from '../src/features/control-plane/sessions/model/projection/apply-envelope';
import { VIEW_VERSION } from '../src/features/control-plane/sessions/model/projection/canonical-view';
import { applyHistoryPage } from '../src/features/control-plane/sessions/model/projection/history-page';
import { createLiveProjection } from '../src/features/control-plane/sessions/model/projection/session-projection';
import type { ChatRow } from '../src/features/control-plane/sessions/model/rows/chat-row';
import { projectChatRows } from '../src/features/control-plane/sessions/model/rows/project-chat-rows';
import { EMPTY_ROW_CACHE } from '../src/features/control-plane/sessions/model/rows/row-cache';
import { deriveTailStatus } from '../src/features/control-plane/sessions/model/rows/tail-status';
import { type Benchmark, median } from './benchmark';

const NOW = 1_798_761_600_000;
const head = { version: VIEW_VERSION, boot: 'run', epoch: 'e0', revision: 1 } as const;

const image = (at: number) => {
  const sha256 = at.toString(16).padStart(64, '0');
  const path = `/assets/${sha256}.png`;
  return { mime: 'image/png', path, name: `${at}.png`, size: 9000, sha256, assetId: sha256, url: path, sourcePath: `/project/${at}.png` };
};

/** A page whose last answer is still arriving; for every 2 messages 5 tool calls and an image. */
function pageOf(messages: number, kind: string, length: number) {
  const tools: object[] = [];
  const items = Array.from({ length: messages }, (_, at) => {
    const id = `m${at}`;
    const createdAt = NOW + at * 1000;
    const isLast = at === messages - 1;
    const text = `Message ${at}. ${'What it says is not long. '.repeat(isLast ? 8 * length : 8)}`;
    const parts: object[] = [{ id: 'p0', kind: isLast ? kind : 'text', text }];
    if (at % 2 === 1) {
      for (let call = 0; call < 5; call++) {
        const toolCallId = `${id}-${call}`;
        parts.push({ id: `p_${toolCallId}`, kind: 'tool', toolCallId });
        const images = call === 0 ? { images: [image(at)] } : {};
        tools.push({ toolCallId, messageId: id, tool: 'read', title: `src/${at}.ts`, status: 'success', startedAt: createdAt, ...images });
      }
    }
    const role = at % 2 === 0 && at < messages - 1 ? 'user' : 'assistant';
    return { ordinal: at, contentVersion: 1, streaming: isLast, message: { id, sessionId: 's', role, createdAt, parts } };
  });
  const view = { ...head, kind: 'snapshot', items, receipts: {}, queue: [], busy: true, turnStartedAt: NOW };
  return { messages: items.map(({ message }) => message), tools, busy: true, view };
}

function openSession(messages: number, kind = 'text', length = 1) {
  const page = pageOf(messages, kind, length);
  const last = messages - 1;
  const opened = applyHistoryPage(createLiveProjection(), page, NOW);
  const drawn = projectChatRows(opened, EMPTY_ROW_CACHE);
  const text = opened.messages.get(`m${last}`)?.parts[0]?.text ?? '';
  return {
    rows: drawn.rows,
    /** The answer goes on piece by piece, each drawn at once. */
    stream(pieces: number): readonly ChatRow[] {
      const delta = 'and on ';
      let projection = opened;
      let { rows, cache } = drawn;
      for (let piece = 0; piece < pieces; piece++) {
        const said = { messageId: `m${last}`, partId: 'p0', partType: kind, delta, offset: text.length + piece * delta.length };
        const data = { ...head, kind: 'delta', ...said, contentVersion: piece + 2 };
        projection = applyEnvelope(projection, { type: 'session.view.delta', data }, NOW);
        ({ rows, cache } = projectChatRows(projection, cache));
        deriveTailStatus(projection, NOW);
      }
      return rows;
    },
  };
}

export const benchmark: Benchmark = {
  about: 'a piece of text streams into an open session',
  async run({ size, report }) {
    const long = openSession(size(200, 20));
    const made = long.stream(1).filter((row) => !long.rows.includes(row));
    report({ figure: 'rows made anew for one delta', ours: made.length, goal: 1 });

    const short = openSession(size(20, 10));
    const pieces = size(500, 5);
    const took = { long: 0, short: 0 };
    // By turns, so that whatever else the machine does hits both alike.
    for (let round = 0; round < size(15, 1); round++) {
      took.short += await median(3, () => short.stream(pieces));
      took.long += await median(3, () => long.stream(pieces));
    }
    report({ figure: `${pieces} deltas into 200 messages, beside 20`, ours: took.long, peer: took.short, goal: 1.3 });

    const thought = openSession(20, 'thinking', 500);
    const answer = openSession(20, 'text', 500);
    const thinking = await median(5, () => thought.stream(pieces));
    report({
      figure: `${pieces} deltas into a thought of 100 KB, beside an answer`,
      ours: thinking,
      peer: await median(5, () => answer.stream(pieces)),
      goal: 2,
    });
  },
};
