// What an event of the computer changes, domain by domain, and what follows from it. Nothing waits and nothing is changed here: the
// ledger makes one commit of it.
//
// A session whose messages come as a view takes messages, queue and status from that view alone.
import { capText } from '../../../../../lib/cut-text';
import {
  fieldsOf,
  isFlag,
  isName,
  isNumber,
  isText,
  isTime,
  isWhole,
  type JsonRecord,
  listOf,
  numberOr,
  present,
  textOr,
  trimmedOf,
} from '../../../../../lib/json';
import { entryOf } from '../../../../../lib/records';
import type { ModelSelection } from '../../../../../shared/agent-contract/mobile-sync/catalog';
import { RECEIPT_STATES } from '../../../../../shared/agent-contract/mobile-sync/view';
import { getWorkspaceLabel } from '../../core/config-labels';
import type { RuntimeConfig } from '../../core/runtime-config';
import type { InteractionChange, StopReport } from '../../prompts/model/interaction-state';
import { type PendingQuestion, withoutRequest, withRequest } from '../../prompts/model/pending-request';
import { type QuestionMultiDrive, isNextOfSeries, wholeAnswer } from '../../prompts/model/question-multi-drive';
import { normalizePendingPermission, normalizePendingQuestion } from '../../prompts/model/read-pending-request';
import { withoutSession } from '../../sessions/model/deleted-session';
import { applyEnvelope, isViewsConcern } from '../../sessions/model/projection/apply-envelope';
import { promptTrace } from '../../sessions/model/projection/canonical-view';
import { needsPageStart } from '../../sessions/model/projection/newest-pages';
import { bubbleTarget } from '../../sessions/model/projection/optimistic-user';
import { createLiveProjection, isLive, type SessionProjection } from '../../sessions/model/projection/session-projection';
import { newConversation, type Conversation, sortConversations } from '../../sessions/model/state/conversation';
import { collectPreviewCandidates, deriveConversationPreview } from '../../sessions/model/state/conversation-preview';
import type { ConversationsChange } from '../../sessions/model/state/conversation-read-state';
import { parseSessionModelRef } from '../../sessions/model/state/listed-metadata';
import type { MetadataFloor } from '../../sessions/model/state/session-store';
import type { ReceiptFact } from '../../storage/checkpoints/event-facts';
import { isPieceOfText } from './effects-of';
import type { EngineEnvelope } from './realtime-frame';

/** What is read of the present state. */
export interface Known {
  readonly now: number;
  readonly config: Pick<RuntimeConfig, 'deviceId' | 'pcBaseUrl' | 'workspacePath'>;
  /** The run of the computer's program that the event belongs to. */
  readonly boot: string | null;
  readonly activeSessionId: string | null;
  readProjection(sessionId: string): SessionProjection | undefined;
  previewTime(sessionId: string): number;
  /** How new the known model and thinking level are. */
  floor(sessionId: string): MetadataFloor | undefined;
  receiptFact(sessionId: string): ReceiptFact | undefined;
  wasAnswered(questionId: string): boolean;
  readonly series: QuestionMultiDrive | null;
}

type SessionNews =
  /** `isText`: no more than a piece of a text has arrived. */
  | {
      readonly kind: 'heard';
      readonly id: string;
      readonly derive: (known: SessionProjection | undefined) => SessionProjection;
      readonly isText: boolean;
    }
  | { readonly kind: 'settings'; readonly id: string; readonly model?: ModelSelection; readonly thinkingLevel?: string }
  | { readonly kind: 'deleted'; readonly id: string };

export interface News {
  readonly conversations?: ConversationsChange;
  readonly interaction?: InteractionChange;
  readonly stop?: StopReport;
  readonly session?: SessionNews;
  /** The workspace that the computer shows now, and the number of the event that says so. */
  readonly workspace?: { readonly path: string; readonly boot: string; readonly seq: number };
  /** Mini apps have come, gone or changed. */
  readonly newApps?: true;

  /** When the message was written that the session's row shows now. */
  readonly previewAt?: number;
  /** What became of prompts in a session that is not open. */
  readonly receipts?: ReceiptFact;
  /** The same as an older computer tells it, whose word is not kept. */
  readonly arrivals?: ReceiptFact;
  /** Prompts that the computer has: their client request ids. */
  readonly confirmedOutbox?: readonly string[];
  readonly tone?: 'question' | 'turn';
  /** The user has answered it already, as part of another. */
  readonly nextQuestion?: PendingQuestion;
  readonly endsSeries?: true;
  /** "gap": the view of the session is incomplete. "settled": a turn has ended, whose last words may still come. */
  readonly readAgain?: 'gap' | 'settled';
  /** Something happens in the open session, and the line, which belongs to another, does not say what. */
  readonly needsLine?: true;
  /** For the mini apps. */
  readonly fanIn?: { readonly type: string; readonly data: JsonRecord };
  readonly changedConfig?: string;
}

interface Heard {
  readonly event: EngineEnvelope & { readonly type: string };
  readonly sessionId: string;
  readonly data: JsonRecord;
}

/** News whose changes of the session's row are still to be joined. */
type Part = News & { readonly row?: Partial<Conversation> };
type Handler = (heard: Heard, known: Known) => Part;

const PREVIEW_LENGTH = 120;

const patchConversation =
  (id: string, patch: Partial<Conversation>): ConversationsChange =>
  ({ conversations }) => {
    const names = Object.keys(patch) as readonly (keyof Conversation)[];
    const isOld = (row: Conversation) => row.id !== id || names.every((name) => row[name] === patch[name]);
    return conversations.every(isOld) ? {} : { conversations: conversations.map((row) => (isOld(row) ? row : { ...row, ...patch })) };
  };

/** The session is new, or some facts of it are. */
const listed: Handler = ({ sessionId, data, event }, { config, floor, boot, now, readProjection }) => {
  const id = textOr(data['id'], sessionId);
  if (id === '') return {};
  const { title, workspace, updatedAt, status, thinkingLevel } = data;
  const { canonicalView: view } = readProjection(id) ?? {};
  // The event may have been missed, and come long after: what the session's own view says is numbered.
  const isKnownByView = view?.ready === true && !view.needsSync;
  const patch: Partial<Conversation> = {
    ...(isName(title) ? { title } : {}),
    ...(isName(workspace) ? { directory: workspace, workspaceName: getWorkspaceLabel(workspace) } : {}),
    ...(isTime(updatedAt) ? { updatedAt: new Date(updatedAt).toISOString() } : {}),
    ...(isKnownByView ? {} : status === 'busy' ? { status: 'running' } : status === 'idle' ? { status } : {}),
  };
  const known = floor(id);
  // What a list says that was read after the event counts more.
  const isNews = (seq: number | undefined) => known?.boot !== boot || !isWhole(event.seq) || seq === undefined || event.seq > seq;
  const settings = {
    model: isNews(known?.modelSeq) ? parseSessionModelRef(data['model']) : undefined,
    thinkingLevel: isName(thinkingLevel) && isNews(known?.thinkingSeq) ? thinkingLevel : undefined,
  };
  return {
    session: { kind: 'settings', id, ...present(settings) },
    conversations(own, reads) {
      if (own.conversations.some((row) => row.id === id)) return patchConversation(id, patch)(own, reads);
      const row = { ...newConversation(id, config, patch.directory ?? config.workspacePath, now), ...patch };
      return { conversations: sortConversations([row, ...own.conversations], reads.pinnedSessionIds) };
    },
  };
};

const deleted: Handler = ({ sessionId, data }) => {
  const id = textOr(data['id'], sessionId);
  if (id === '') return {};
  return { session: { kind: 'deleted', id }, ...withoutSession(id) };
};

/** A setting of the session was changed: here, which shows in the conversation, or on the computer. */
const setting: Handler = (heard, known) => {
  const { sessionId: id, data } = heard;
  const value = trimmedOf(data['value']);
  if (id === '' || value === '') return {};
  if (data['source'] === 'session-ui') return data['kind'] === 'model' ? sessionNews(heard, known) : {};
  if (data['kind'] === 'thinking_level') return { session: { kind: 'settings', id, thinkingLevel: value } };
  const slash = value.indexOf('/');
  if (data['kind'] !== 'model' || slash < 1 || slash === value.length - 1) return {};
  return { session: { kind: 'settings', id, model: { providerId: value.slice(0, slash), modelId: value.slice(slash + 1) } } };
};

/** What the event makes of its session, and what that means for everything else. */
function sessionNews({ event, sessionId: id, data }: Heard, { readProjection, now, series, activeSessionId }: Known): Part {
  const { type } = event;
  const known = readProjection(id);
  // A session that nobody has opened is read when somebody does. What an event told before would keep its saved copy from being shown.
  if (known === undefined && id !== activeSessionId) return {};
  const before = known ?? createLiveProjection();
  const after = applyEnvelope(before, event, now);
  const endsSeries =
    type === 'tool.end' &&
    series?.sessionId === id &&
    isName(data['toolCallId']) &&
    series.askIdentity?.['toolCallId'] === data['toolCallId'];
  if (after === before) return endsSeries ? { endsSeries } : {};

  const { canonicalView: view, busy } = after;
  const isTurnsEnd = before.busy && !busy && (type === 'session.status' || type === 'session.view');
  return {
    session: {
      kind: 'heard',
      id,
      derive: (current) => (current === known ? after : applyEnvelope(current ?? createLiveProjection(), event, now)),
      isText: isPieceOfText(type),
    },
    confirmedOutbox: before.optimistic
      .filter((bubble) => promptTrace(view, bubbleTarget(bubble), bubble.localId) === 'settled')
      .map(({ localId }) => localId),
    ...(view?.ready === true && busy !== before.busy ? { row: { status: busy ? 'running' : 'idle' } } : {}),
    ...(isTurnsEnd ? { tone: 'turn' } : {}),
    ...(isTurnsEnd && needsPageStart(after) ? { readAgain: 'settled' } : {}),
    ...(view?.needsSync === true ? { readAgain: 'gap' } : {}),
    ...(endsSeries ? { endsSeries } : {}),
  };
}

const ofSession =
  (also: Handler): Handler =>
  (heard, known) => {
    const part = also(heard, known);
    const session = sessionNews(heard, known);
    return { ...session, ...part, ...(session.row || part.row ? { row: { ...session.row, ...part.row } } : {}) };
  };

const newApps: Handler = () => ({ newApps: true });
const forApps: Handler = ({ event: { type }, data }) => ({ fanIn: { type, data } });

const HANDLERS: Readonly<Record<string, Handler>> = {
  'workspace.changed': ({ data: { current }, event: { seq } }, { boot }) =>
    isName(current) && boot !== null && isWhole(seq) ? { workspace: { path: current, boot, seq } } : {},

  'session.created': listed,
  'session.updated': listed,
  'session.deleted': deleted,
  'session.title': ({ data }) => {
    const title = trimmedOf(data['title']);
    return title === '' ? {} : { row: { title } };
  },
  'session.status': ofSession(({ data: { status } }) =>
    status === 'busy' ? { row: { status: 'running' } } : { row: { status: 'idle' }, readAgain: 'settled' },
  ),
  'session.error': ofSession(({ data }) => ({ row: { status: 'attention', preview: textOr(data['message'], '会话错误') } })),
  'message.end': ofSession(({ data }) => (data['role'] === 'assistant' ? { readAgain: 'settled' } : {})),
  'meta.change': setting,

  'permission.requested': ofSession(({ data }) => {
    const permission = normalizePendingPermission(data);
    if (permission === null) return {};
    return {
      interaction: ({ pendingPermissionsByConversation: open }) => ({ pendingPermissionsByConversation: withRequest(open, permission) }),
    };
  }),
  'permission.resolved': ofSession(({ sessionId, data: { requestId } }) => ({
    interaction: ({ pendingPermissionsByConversation: open }) => ({
      pendingPermissionsByConversation: withoutRequest(open, sessionId, requestId),
    }),
  })),
  'question.requested': (heard, known) => {
    const question = normalizePendingQuestion(heard.data);
    if (question !== null && known.wasAnswered(question.id)) return {};
    if (question !== null && isNextOfSeries(known.series, question)) return { nextQuestion: question };
    const shown: Part =
      question === null
        ? {}
        : {
            tone: 'question',
            interaction: ({ pendingQuestionsByConversation: open }) => ({ pendingQuestionsByConversation: withRequest(open, question) }),
          };
    return { ...sessionNews(heard, known), ...shown };
  },
  'question.resolved': ({ event, ...heard }, known) => {
    const { sessionId, data } = heard;
    const told = { ...data, answer: wholeAnswer(known.series, data) };
    return {
      ...sessionNews({ ...heard, event: { ...event, data: told } }, known),
      interaction: ({ pendingQuestionsByConversation: open }) => ({
        pendingQuestionsByConversation: withoutRequest(open, sessionId, data['requestId']),
      }),
    };
  },

  'ext.installed': newApps,
  'ext.uninstalled': newApps,
  'ext.code.changed': (heard, known) => ({ ...newApps(heard, known), ...forApps(heard, known) }),
  'ext.data.changed': forApps,
  'ext.intent.received': forApps,
  'ext.ui.focus': forApps,
  'sysapp.agent.reply.completed': forApps,
  'sysapp.agent.reply.failed': forApps,
  'config.updated': ({ data: { key } }) => (isText(key) ? { changedConfig: key } : {}),
};

const RECEIPTS: readonly unknown[] = RECEIPT_STATES;

const isThin = ({ type, data }: EngineEnvelope) =>
  type === 'mobile.sync.invalidated' || (type === 'queue.snapshot' && fieldsOf(data)['profile'] === 'mobile-sync-v1');

/** The phone's copy of a session lacks something: whoever opens it has it read. */
function missed(id: string, known: SessionProjection | undefined): Part {
  // There may be a saved one.
  if (known === undefined) return { readAgain: 'gap' };
  if (known.canonicalView?.ready !== true || known.canonicalView.needsSync) return {};
  const derive = (session = known) => {
    const { canonicalView: view } = session;
    return view === undefined ? session : { ...session, canonicalView: { ...view, needsSync: true } };
  };
  return { session: { kind: 'heard', id, derive, isText: false } };
}

/** Of a session that is not open the computer tells only that something has happened. */
const thinNews: Handler = ({ event: { type, seq }, sessionId, data }, { boot, receiptFact, activeSessionId, readProjection }) => {
  if (sessionId === '') return {};
  const isOpen = sessionId === activeSessionId;
  const { preview, busy, stopEpisode, queue, items } = data;
  const known = receiptFact(sessionId);
  const receipts = Object.entries(fieldsOf(data['receipts'])).filter(([, receipt]) => RECEIPTS.includes(fieldsOf(receipt)['state']));
  const waiting = [queue, items].find(Array.isArray);
  return {
    row: {
      ...(isText(preview) ? { preview: capText(preview, PREVIEW_LENGTH) } : {}),
      ...(isFlag(busy) ? { status: busy ? 'running' : 'idle' } : {}),
    },
    stop: { id: sessionId, value: stopEpisode, clearWhenAbsent: false },
    receipts: {
      boot: boot ?? '',
      seq: numberOr(seq, known?.seq ?? 0),
      receipts: { ...fieldsOf(known?.receipts), ...Object.fromEntries(receipts) },
      // The texts of the prompts are nobody's business here.
      queue:
        waiting === undefined
          ? listOf(known?.queue)
          : listOf(waiting)
              .filter((entry) => isText(fieldsOf(entry)['messageId']))
              .map((entry) => ({ ...fieldsOf(entry), text: '' })),
    },
    ...(type !== 'mobile.sync.invalidated' ? {} : isOpen ? { needsLine: true } : missed(sessionId, readProjection(sessionId))),
  };
};

/** The row shows what was said last, also while the session is not open. */
const previewNews: Handler = ({ sessionId, data }, { readProjection, previewTime }) => {
  if (!Array.isArray(data['parts']) || !isNumber(data['createdAt'])) return {};
  const candidates = collectPreviewCandidates({ messages: [data] }, readProjection(sessionId));
  const last = candidates.at(-1);
  if (last === undefined || last.ts < previewTime(sessionId)) return {};
  return { previewAt: last.ts, row: { preview: deriveConversationPreview(candidates, '') } };
};

/** A prompt may come into a session that the phone knows nothing more of. */
const arrivalNews: Handler = ({ event: { type, seq }, data: { receipts, role, id } }, { boot }) => {
  const isPrompt = type === 'message.end' && role === 'user' && isName(id);
  const told = isPrompt ? { [id]: { state: 'admitted', messageId: id } } : type === 'session.view' ? fieldsOf(receipts) : {};
  return Object.keys(told).length === 0 ? {} : { arrivals: { boot: boot ?? '', seq: numberOr(seq, 0), receipts: told, queue: [] } };
};

export function newsOf(event: EngineEnvelope, known: Known): News {
  const { type } = event;
  if (!isText(type)) return {};
  const heard: Heard = { event: event as Heard['event'], sessionId: textOr(event.sessionId, ''), data: fieldsOf(event.data) };
  const { sessionId, data } = heard;
  const projection = sessionId === '' ? undefined : known.readProjection(sessionId);
  const parts: Part[] = [];
  if (isThin(event)) parts.push(thinNews(heard, known));
  else {
    if (type === 'queue.snapshot' && sessionId !== '')
      parts.push({ stop: { id: sessionId, value: data['stopEpisode'], clearWhenAbsent: false } });
    if (sessionId !== '') parts.push(arrivalNews(heard, known));
    if (type === 'message.end' && sessionId !== '') parts.push(previewNews(heard, known));
    // A view with a gap does not even tell whether the session works.
    const isKnownByView =
      projection !== undefined && isLive(projection) && projection.canonicalView?.needsSync !== true && isViewsConcern(type);
    if (!isKnownByView) parts.push((entryOf(HANDLERS, type) ?? sessionNews)(heard, known));
  }
  const { row = {}, ...news } = parts.reduce((joined, part) => ({ ...joined, ...part, row: { ...joined.row, ...part.row } }), {});
  const isPatched = sessionId !== '' && news.conversations === undefined && Object.keys(row).length > 0;
  return isPatched ? { ...news, conversations: patchConversation(sessionId, row) } : news;
}
