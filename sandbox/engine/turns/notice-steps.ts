// What happens around an answer: lines of the engine, finished background jobs, shortened histories, waiting prompts, tries again.
import type { RequestReceipt } from '../../../shared/agent-contract/mobile-sync/view';
import type { Player } from './scribe';
import type { CompactStep, HoldStep, JobsStep, NoticeStep, Pause, TellStep } from './step';

/**
 * 'reminder' and 'output' have event types of their own; any other value of as travels as the
 * level of a plain notice.
 */
export function giveNotice({ notice: text, as = 'info' }: NoticeStep, { pen }: Player): void {
  if (as === 'reminder') pen.note({}, { type: 'todo.reminder', data: { text } });
  else if (as === 'output') pen.note({}, { type: 'command.output', data: { output: text } });
  else pen.note({}, { type: 'notice', data: { text, level: as } });
}

/**
 * Optional fields are left out rather than set to undefined, so a reader that tests for the key is
 * not misled. The entry and the event share the same content, but only the entry carries the id.
 */
export function tell({ tell: content, type, by, details }: TellStep, { pen, makeId }: Player): void {
  const notice = {
    content,
    ...(type === undefined ? {} : { customType: type }),
    ...(by === undefined ? {} : { attribution: by }),
    ...(details === undefined ? {} : { details }),
  };
  pen.mark('notices', { id: makeId('n'), ...notice }, { type: 'notice.message', data: notice });
}

/** Written for the model, with hints that no person needs. */
export function reportJobs({ jobs }: JobsStep, player: Player): void {
  const reports = jobs.map(
    ({ label, report }) =>
      `<task-result agent="${label}">\n<output>\n${report}\n</output>\n</task-result>\n${label} is now idle — message it to continue.`,
  );
  // A single report stands bare, while several get a heading each, matched by position in jobs. An
  // empty list takes the plural form and counts 0.
  const content =
    jobs.length === 1
      ? `Background job ${jobs[0]?.label} has completed.\nResume your work using the result below.\n\n${reports[0]}`
      : `${jobs.length} background jobs have completed. Resume your work using the results below.\n\n` +
        reports.map((report, at) => `── Job ${jobs[at]?.label} ──\n${report}`).join('\n\n');
  // Job ids come from the place in the list, counted from 1: the second job is job-2, whatever its
  // label.
  const details = { jobs: jobs.map(({ label, ms }, at) => ({ jobId: `job-${at + 1}`, type: 'task', label, durationMs: ms })) };
  tell({ tell: `<system-notice>\n${content}\n</system-notice>`, type: 'async-result', details }, player);
}

/**
 * Expects the caller to have closed the open assistant message, because the summary is added as a
 * system message of its own. The start event goes out 2400 ms before anything is recorded.
 */
export function* compact({ compact: summary, from, to }: CompactStep, { pen, makeId }: Player): Generator<Pause> {
  pen.note({}, { type: 'compaction.start', data: {} });
  yield { ms: 2400 };
  const compactionId = makeId('cmp');
  const { id: sessionId } = pen.read();
  // One summary fills both the short and the long field. The count after compaction is told only
  // in the event, not in this message.
  const data = { shortSummary: summary, summary, tokensBefore: from };
  pen.mark(
    'compactions',
    { id: compactionId, reason: 'auto', tokensBefore: from },
    { type: 'compaction.end', data: { fenn: { compactionId, tokensBefore: from, tokensAfter: to } } },
  );
  const part = { id: 'p_0', kind: 'fallback', label: 'role:compactionSummary', data };
  pen.addMessage({ id: makeId('s'), sessionId, role: 'system', createdAt: pen.now(), parts: [part] });
  yield { ms: 400 };
}

/**
 * Puts the prompts behind those already queued and takes them out again after 60 pauses of 50 ms,
 * 3000 ms in all. Their receipts go from 'queued' to the state in until.
 */
export function* hold({ hold: prompts, until }: HoldStep, { pen, makeId }: Player): Generator<Pause> {
  const queue = prompts.map((prompt) => ({ ...prompt, messageId: makeId('u'), timestamp: pen.now() }));
  const ids = new Set(queue.map(({ messageId }) => messageId));
  const receipts = (state: RequestReceipt['state']) => Object.fromEntries([...ids].map((messageId) => [messageId, { state, messageId }]));
  pen.change({ queue: [...pen.read().queue, ...queue], receipts: receipts('queued') });
  // Short, so that the running turn does not take them in.
  for (let moment = 0; moment < 60; moment++) yield { ms: 50 };
  // The queue is read afresh after the wait and only these ids are filtered out, so prompts that
  // others queued in the meantime stay.
  pen.change({ queue: pen.read().queue.filter(({ messageId }) => !ids.has(messageId)), receipts: receipts(until) });
  if (until === 'lost') pen.note({}, { type: 'queue.lost', data: { messageIds: [...ids] } });
}

/**
 * The wait grows by a second with each try: 3 tries pause 1000, 2000 and 3000 ms, 6 seconds
 * together. With 0 tries only the end event goes out.
 */
export function* retry(tries: number, { pen }: Player): Generator<Pause> {
  for (let attempt = 1; attempt <= tries; attempt++) {
    const delayMs = 1000 * attempt;
    pen.note({}, { type: 'retry.start', data: { attempt, delayMs } });
    yield { ms: delayMs };
  }
  pen.note({}, { type: 'retry.end', data: {} });
}
