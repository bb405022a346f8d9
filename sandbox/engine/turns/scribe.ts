// Writes the assistant's messages: text as it arrives, parts, and the calls of tools that each of them makes.
import type { JsonRecord } from '../../../lib/json';
import type { MobileMessage, MobilePart } from '../../../shared/agent-contract/mobile-sync/view';
import type { SessionPen } from '../sessions/session-pen';
import type { Interactions } from './interactions';
import type { Pause } from './step';

export interface Player {
  readonly pen: SessionPen;
  readonly interactions: Interactions;
  /** A fresh id that begins so. */
  readonly makeId: (prefix: string) => string;
  /** Cuts a text into what arrives at a time. */
  readonly pieces: (text: string) => readonly string[];
  /** The record of a picture that the engine holds. */
  readonly picture: (name: string) => JsonRecord;
}

/** A message that is still open: whoever ends the turn closes both at once. */
export interface OpenMessage {
  readonly id: string;
  readonly usage: Partial<MobileMessage>;
}

export type Scribe = ReturnType<typeof createScribe>;

export function createScribe({ pen, makeId, pieces }: Player) {
  let open: string | null = null;
  let parts = 0;
  let words = 0;

  /** The message that is being written; a new one when there is none. */
  const message = (): string => {
    if (open !== null) return open;
    open = makeId('a_m');
    parts = 0;
    pen.addMessage({ id: open, sessionId: pen.read().id, role: 'assistant', createdAt: pen.now(), parts: [] }, true);
    return open;
  };
  const usage = (): Partial<MobileMessage> => ({
    usage: { inputTokens: 4200 + pen.read().items.length * 310, outputTokens: 24 + words },
  });
  const close = (fields: Partial<MobileMessage>): string => {
    const id = message();
    pen.finishMessage(id, fields);
    open = null;
    return id;
  };

  return {
    close,
    *write(kind: 'text' | 'thinking', text: string): Generator<Pause> {
      const id = message();
      const part = `p_${parts++}`;
      for (const piece of pieces(text)) {
        yield { ms: kind === 'thinking' ? 30 : 45 };
        pen.stream(id, part, kind, piece);
        words += Math.ceil(piece.length / 2);
      }
    },
    add(part: Omit<MobilePart, 'id'>) {
      pen.addPart(message(), { ...part, id: `p_${parts++}` } as MobilePart);
    },
    /** Ends the message with a call; answers the call's id. */
    *call(tool: string, title: string, args: JsonRecord): Generator<Pause, string> {
      const toolCallId = makeId('call');
      pen.addPart(message(), { id: `p_${toolCallId}`, kind: 'tool', toolCallId });
      const messageId = close({ ...usage(), finishReason: 'toolUse' });
      yield { ms: 120 };
      pen.startTool({ toolCallId, messageId, tool, title, args, status: 'running', startedAt: pen.now() });
      return toolCallId;
    },
    /** Ends the message, if one is open: what comes next stands below it. */
    settle() {
      if (open !== null) close(usage());
    },
    last: (): OpenMessage | null => (open === null ? null : { id: open, usage: usage() }),
  };
}
