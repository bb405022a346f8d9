// What a notice says in its structured fields: the background jobs that finished, or the branch that was left behind.
import { fieldsOf, isRecord, present, textOr } from '../../../../../../lib/json';
import type { NoticeJob } from './session-records';

export function noticeFamilyOf(customType: string): 'job' | 'irc' | 'generic' {
  if (customType === 'async-result') return 'job';
  return customType.startsWith('irc') ? 'irc' : 'generic';
}

/** Null unless every entry can be read. */
export function noticeJobsOf(details: unknown): readonly NoticeJob[] | null {
  const jobs: unknown = fieldsOf(details)['jobs'];
  if (!Array.isArray(jobs) || jobs.length === 0 || !jobs.every(isRecord)) return null;
  return jobs.map(({ jobId, type, label, durationMs }) =>
    present({
      jobId: textOr(jobId, undefined),
      type: textOr(type, undefined),
      label: textOr(label, undefined),
      durationMs: Number.isFinite(durationMs) ? (durationMs as number) : undefined,
    }),
  );
}

export function noticeJobLabel(job: NoticeJob): string {
  return [job.label, job.type, job.jobId].map((text) => text?.trim()).find(Boolean) ?? '后台任务';
}

export function humanizeDurationMs(durationMs: number | undefined): string | null {
  if (durationMs === undefined || !(durationMs >= 0)) return null;
  const seconds = Math.round(durationMs / 1000);
  if (seconds < 60) return `${seconds}s`;
  const minutes = Math.floor(seconds / 60);
  const [whole, unit, rest, restUnit] =
    minutes < 60 ? [minutes, 'm', seconds % 60, 's'] : [Math.floor(minutes / 60), 'h', minutes % 60, 'm'];
  return `${whole}${unit}${rest === 0 ? '' : `${String(rest).padStart(2, '0')}${restUnit}`}`;
}

interface BranchSummary {
  readonly summary: string;
  readonly details?: unknown;
}

const BRANCH_LABELS: readonly unknown[] = ['branch_summary', 'branchSummary', 'role:branchSummary'];

export function branchSummaryOf(label: unknown, data: unknown): BranchSummary | undefined {
  if (!BRANCH_LABELS.includes(label) || !isRecord(data)) return undefined;
  const { summary } = data;
  if (typeof summary !== 'string' || summary.trim() === '') return undefined;
  return Object.hasOwn(data, 'details') ? { summary, details: data['details'] } : { summary };
}
