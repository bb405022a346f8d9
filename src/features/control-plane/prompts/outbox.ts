// The prompts that may still be lost: saved first, released last. `model/prompt-life.ts` says what each state means for a saved prompt.
import { messageOf } from '../../../../lib/coded-error';
import { makeId } from '../../../../lib/random';
import { canonicalUserMessageId } from '../../../../lib/sha256';
import type { PromptAcceptance } from '../../../../shared/agent-contract/prompt-acceptance';
import { homeWorkspace } from '../catalog/model/home-default';
import { identityOfScope, type OutboxScope, workspaceSnapshotOwner } from '../core/owner-keys';
import type { Core } from '../runtime/core';
import type { PromptTrace } from '../sessions/model/projection/canonical-view';
import { traceIn } from '../sessions/model/projection/trace-in';
import { composerDraftKey } from './drafts/model/draft-key';
import { composerAttachmentKey } from './model/composer-attachment';
import type { DraftHandoff } from './model/draft-handoff';
import { restoreOutboxComposer } from './model/outbox-composer';
import type { OutboxEntry } from './model/outbox-entry';
import type { ComposerAttachment } from './model/prompt-attachment';

interface Outbox {
  /** The prompts that are being sent now. Nobody asks after them. */
  readonly underWay: Set<string>;
  entries(): Promise<readonly OutboxEntry[]>;
  find(clientRequestId: string): Promise<OutboxEntry | undefined>;
  /** For work that ends a first message or sends it: another page of the browser waits, and looks anew. */
  alone<T>(clientRequestId: string, work: () => Promise<T>): Promise<T>;
  /**
   * Saves a prompt and only then uses up the draft that it came from. A second call changes nothing. Answers false, and saves nothing, when
   * that draft was sent or changed meanwhile: in another page of the browser, or after the user had left this one and come back.
   */
  keep(entry: OutboxEntry, draft?: DraftHandoff): Promise<boolean>;
  /** A prompt that shows as a bubble leaves the composer, where its text may still stand if the app has ended. */
  leaveComposer(entry: OutboxEntry): Promise<void>;
  /** Gives a first message the session that was made for it. */
  bind(clientRequestId: string, sessionId: string, scope: OutboxScope, signal: AbortSignal): Promise<OutboxEntry>;
  /** Remembers what the computer has said of a prompt. */
  acknowledge(clientRequestId: string, acceptance: PromptAcceptance, signal: AbortSignal): Promise<void>;
  /** The computer has lost what it had taken. */
  disown(clientRequestId: string): Promise<void>;
  /** What the session shows of the prompt, as far as the phone knows it. */
  traceOf(sessionId: string, clientRequestId: string): PromptTrace;
  /** Whether the computer has it by now, in the conversation or in its queue. */
  hasArrived(sessionId: string, clientRequestId: string): boolean;
  /** A first message that was given up, or that nobody was sure of, is with the computer. */
  settleFirst(clientRequestId: string, sessionId?: string): Promise<void>;
  /** Nobody needs it any more: it is in the conversation, or the user has taken it back. */
  release(clientRequestId: string): Promise<void>;
  /**
   * The computer surely has nothing of a first message: its text and its files go back to where they were written. Answers false when it
   * stays saved here.
   */
  giveBack(clientRequestId: string): Promise<boolean>;
  /** For the same message in another session. */
  nextId(clientRequestId: string): string;
  /** The session is deleted. A first message still waits for an answer of its own. */
  releaseSession(sessionId: string): Promise<void>;
  /** After it could not be read: once more, and without what makes no sense. */
  mend(): Promise<void>;
}

/** The draft of the home page that a first message was written in. */
function homeDraftOf(scope: OutboxScope): readonly [ownerKey: string, key: string] | null {
  const ownerKey = workspaceSnapshotOwner(identityOfScope(scope));
  const key = composerDraftKey(undefined, scope.directory);
  return ownerKey === null || key === null ? null : [ownerKey, key];
}

const hasLines = (text: string, lines: string) => `\n${text.trim()}\n`.includes(`\n${lines}\n`);

export function createOutbox({ deps: { storage, drafts, platform }, domains, read, submit, log }: Core): Outbox {
  const nextId = (id: string) => makeId(platform.random, id.replace(/_.*/, ''));
  const find = async (id: string) => (await storage.loadOutbox()).find(({ clientRequestId }) => clientRequestId === id);

  const traceOf = (sessionId: string, id: string) =>
    traceIn(domains.sessions.readProjection(sessionId), canonicalUserMessageId(sessionId, id), id);

  /** What was given back, or written once more, goes out from here or has arrived after all: it must not be sent from there again. */
  const takeFromHome = async (text: string, scope: OutboxScope) => {
    // It goes along to the workspace that is chosen.
    for (const directory of new Set([scope.directory, homeWorkspace(read())])) {
      const place = homeDraftOf({ ...scope, directory });
      try {
        const draft = place && (await drafts.loadComposerDraft(...place));
        if (draft?.text.trim() === text.trim() && draft.attachments.length === 0) await drafts.dropComposerDraft(draft);
      } catch {
        // Then it stands there once more.
      }
    }
  };

  const settleFirst = async (id: string, known?: string) => {
    const { pendingFirstMessage: first } = read();
    if (first?.clientRequestId !== id || (first.status !== 'unconfirmed' && first.status !== 'error')) return;
    const sessionId = first.sessionId ?? known ?? '';
    if (sessionId === '') return;
    await takeFromHome(first.text, first.scope);
    await submit([domains.prompt.ready(id, first.scope, sessionId)]);
  };

  const outbox: Outbox = {
    underWay: new Set(),
    entries: storage.loadOutbox,
    find,
    alone: (id, work) => platform.takeTurn(`orvo.mobile.prompt.${id}`, work),
    async keep(entry, draft) {
      const { clientRequestId, creationArgs, text, scope } = entry;
      if (draft === undefined) {
        await storage.saveOutboxEntry(entry);
        // One that could not be given back may stand there all the same.
        if (creationArgs !== undefined && scope !== undefined) await takeFromHome(text, scope);
        return true;
      }
      return platform.takeTurn(`orvo.mobile.send.${draft.ownerKey}.${draft.key}`, async () => {
        if (!(await drafts.holdsDraftHandoff(draft)) && (await find(clientRequestId)) === undefined) return false;
        await storage.saveOutboxEntry(entry);
        await drafts.consumeDraftHandoff(draft, clientRequestId);
        return true;
      });
    },
    async leaveComposer({ composer, clientRequestId }) {
      if (composer === undefined) return;
      const sent = new Set(composer.attachments.map(composerAttachmentKey));
      const isSent = (attachment: ComposerAttachment) => sent.has(composerAttachmentKey(attachment));
      try {
        const draft = await drafts.loadComposerDraft(composer.ownerKey, composer.key);
        if (draft?.revision !== composer.revision) return;
        const { attachments } = draft;
        const staying = attachments.filter((attachment) => !isSent(attachment));
        await drafts.consumeDraftHandoff({ ...draft, attachments: attachments.filter(isSent), staying }, clientRequestId);
      } catch {
        // Then it stands there a second time.
      }
    },
    bind: storage.bindOutboxCreatedSession,
    async acknowledge(id, acceptance, signal) {
      try {
        await storage.recordOutboxAcknowledgement(id, acceptance, signal, domains.mobileSync.cursor()?.boot ?? undefined);
      } catch (error) {
        // The event that confirms a prompt may come before the reply.
        if (messageOf(error) !== 'outbox_intent_missing') throw error;
      }
    },
    disown: storage.disownOutboxEntry,
    traceOf,
    hasArrived: (sessionId, id) => ['settled', 'waits'].includes(traceOf(sessionId, id)),
    settleFirst,
    nextId,

    async release(id) {
      const entry = await find(id);
      if (entry !== undefined) await storage.removeOutboxEntry(id);
      // Only now: whoever finds the message unclear from here on finds it released, too.
      await settleFirst(id, entry?.sessionId);
      if (read().notice?.source === 'prompt') await submit([domains.ui.takeBack('prompt')]);
      const { ownerKey, attachments = [] } = entry?.composer ?? {};
      if (ownerKey === undefined || attachments.every(({ localRef }) => localRef === undefined)) return;
      // What stays behind is found by the next start.
      await drafts.releaseOutboxAttachmentBytes(ownerKey, id).catch(() => {
        log('probe', '附件副本待下次启动清理', false);
      });
    },

    async giveBack(id) {
      const entry = await find(id);
      if (entry === undefined) return true;
      const { scope, text, attachments = [] } = entry;
      const place = scope === undefined ? null : homeDraftOf(scope);
      const files = attachments.length === 0 ? [] : restoreOutboxComposer(entry)?.attachments;
      if (place === null || files === undefined) return false;
      for (const { submitted: _submitted, needsRestage: _needsRestage, ...attachment } of files) {
        if (attachment.localRef !== undefined) await drafts.holdDraftAttachmentBytes(attachment.localRef, place[1]);
        await drafts.changeComposerDraft(...place, { kind: 'attachment', attachment });
      }
      // An end of the app may have come between the two before.
      const draft = await drafts.loadComposerDraft(...place);
      const isThere = text === '' || (draft !== null && hasLines(draft.text, text));
      if (!isThere) await drafts.changeComposerDraft(...place, { kind: 'note', note: text });
      await storage.removeOutboxEntry(id);
      if (files.length > 0) await drafts.releaseOutboxAttachmentBytes(place[0], id).catch(() => undefined);
      return true;
    },

    async releaseSession(sessionId) {
      const { deviceId } = read().runtimeConfig;
      const isOpenFirst = ({ creationArgs, ack }: OutboxEntry) => creationArgs !== undefined && ack === undefined;
      const isGone = (entry: OutboxEntry) => entry.sessionId === sessionId && entry.scope?.deviceId === deviceId && !isOpenFirst(entry);
      const gone = (await storage.loadOutbox().catch(() => [])).filter(isGone);
      for (const { clientRequestId } of gone) await outbox.release(clientRequestId);
      const { pendingFirstMessage: first } = read();
      if (first?.status !== 'error' || first.sessionId !== sessionId) return;
      const { clientRequestId: id, scope, error = '', originalOutboxDurable: isSaved } = first;
      await submit([domains.prompt.failed(id, scope, { error, isSaved, nextId: nextId(id) })]);
    },

    mend: storage.mendOutbox,
  };
  return outbox;
}
