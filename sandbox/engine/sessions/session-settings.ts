// The model and the thinking level of a session, as phones change them.
import type { JsonRecord } from '../../../lib/json';
import { HOME_THINKING_LEVELS as levels } from '../../../shared/agent-contract/home-defaults';
import { json, Refusal } from '../../wire/reply';
import type { Call, Handler } from '../../wire/routes';
import { rowOf, type Session } from './session';
import type { SessionBook } from './session-book';

/** The session that a call names; refuses when there is none. */
export type AskedSession = (call: Call) => Session;

/**
 * The caller passes in asked, so that a missing session is refused here in the same way as in the
 * other routes.
 */
interface SessionSettingsOptions {
  readonly book: SessionBook;
  readonly now: () => number;
  readonly makeId: (prefix: string) => string;
  readonly asked: AskedSession;
}

/**
 * Both changes follow one path: a new operation updates the session and leaves marks in the
 * history, while a repeated one skips both and still gets the current row as its answer.
 */
export function sessionSettings({ book, now, makeId, asked }: SessionSettingsOptions): Readonly<Record<string, Handler>> {
  // Shared by both routes, so an operation id used for a model also counts as known for a thinking
  // level.
  const operations = new Set<string>();
  /** The same operation has its effect once. */
  const isNew = (call: Call): boolean => {
    const id = call.text('operationId');
    // A call without an id is new each time. Asking also records the id, so isNew may be asked
    // only once per call.
    const isKnown = id !== '' && operations.has(id);
    operations.add(id);
    return !isKnown;
  };
  /** The history has the change itself, and a line in words that older phones show. */
  const tellOfChange = (call: Call, kind: string, value: string, more: JsonRecord = {}) => {
    const change = { id: makeId('mm'), ts: now(), kind, value, source: call.text('source') || 'desktop', ...more };
    const pen = book.pen(asked(call).id);
    // The notice is stored without an event; the meta mark after it sends meta.change. Its id is
    // that of the change behind mt_, which ties the two together.
    pen.mark('notices', { id: `mt_${change.id}`, content: `${kind === 'model' ? '模型' : '推理档'}：${value}` });
    pen.mark('meta', change, { type: 'meta.change', data: change });
  };

  return {
    'GET /agent/sessions/:id/runtime-capabilities': (call) => {
      const { id, model } = asked(call);
      return json({ sessionId: id, source: 'native', model, thinkingLevels: levels, contextWindow: 200_000, maxContextWindow: 400_000 });
    },
    'POST /agent/sessions/:id/model': (call) => {
      // Read before isNew, so that a call for a missing session is refused without using up its
      // operation id.
      const { id, thinkingLevel } = asked(call);
      const model = { providerId: call.text('providerId'), modelId: call.text('modelId') };
      if (isNew(call)) {
        book.update(id, { model });
        tellOfChange(call, 'model', `${model.providerId}/${model.modelId}`, { thinkingLevel });
      }
      return json(rowOf(asked(call)));
    },
    'POST /agent/sessions/:id/thinking-level': (call) => {
      const thinkingLevel = levels.find((level) => level === call.text('level'));
      // An unknown level is refused before isNew as well, so the same operation id still works
      // with a valid level.
      if (thinkingLevel === undefined) throw new Refusal(json({ error: { code: 'level_unknown' } }, 400));
      if (isNew(call)) {
        book.update(asked(call).id, { thinkingLevel });
        tellOfChange(call, 'thinking_level', thinkingLevel);
      }
      return json(rowOf(asked(call)));
    },
  };
}
