// The engine tells the model of finished background jobs in a long text of tags and hints. Here it becomes what a person
// wants to read: a few lines of text and the reports of the jobs.
import { cutText } from '../../../../../../lib/cut-text';
import type { NoticeSegment } from '../projection/session-records';

const SEGMENTS_LENGTH = 2048;

const NOTICE_OPENING = /^(?:<|&lt;)system-notice(?:\s[^>]*)?>/;
const NOTICE_CLOSING = /(?:<|&lt;)\/system-notice>$/;
const PLAIN_NOTICE_OPENING = /^\s*(?:<|&lt;)system-notice>[ \t]*(?:\n|$)/;

const SEVERAL_JOBS = /^[0-9]+ background jobs have completed\. Resume your work using the results below\.$/;
const ONE_JOB = /^Background job .+ has completed\.$/;
const RESUME = /^Resume your work using the results? below\.$/;
const JOB_SEPARATOR = /^── Job .+ ──$/;

const RESULT_OPENING = /^<task-result(?!\w)[^>]*>[ \t]*$/;
const RESULT_CLOSING = /^[ \t]*<\/task-result>[ \t]*$/;
const CONTENT_OPENING = /^<(output|preview)(?!\w)[^>]*>[ \t]*$/;
const CONTENT_CLOSING = { output: /^[ \t]*<\/output>[ \t]*$/, preview: /^[ \t]*<\/preview>[ \t]*$/ };
const META = /^[ \t]*<meta(?!\w)[^>]*\/>[ \t]*$/;
const FOLLOW_UP =
  /^(?:\S+ (?:is now idle|was stopped but is still resumable|was aborted|ran isolated and cannot be resumed or messaged) — |Agent: (?:agent|history):\/\/)/;
const STILL_LIVE =
  / — the agent is still live with its full context; message it via `write agent:\/\/[^`]*` to resume instead of redoing the work\.\s*$/;

/** An ordinary notice without its wrapper. */
export function unwrapSystemNotice(text: string): string {
  const trimmed = text.trim();
  const opening = NOTICE_OPENING.exec(trimmed)?.[0].length ?? 0;
  const closing = NOTICE_CLOSING.exec(trimmed)?.index ?? 0;
  return opening > 0 && closing >= opening ? trimmed.slice(opening, closing).trim() : text;
}

type Lines = readonly string[];

const isBlank = (line: string) => line.trim() === '';
const isFollowUp = (line: string) => FOLLOW_UP.test(line.trim());

/** Without the blank lines at both ends. */
function trimLines(lines: Lines): Lines {
  const from = lines.findIndex((line) => !isBlank(line));
  return from < 0 ? [] : lines.slice(from, lines.findLastIndex((line) => !isBlank(line)) + 1);
}

function segment(format: NoticeSegment['format'], lines: Lines): NoticeSegment[] {
  const text = trimLines(lines).join('\n');
  return text === '' ? [] : [{ format, text }];
}

const textSegment = (text: string) => segment('text', text.split('\n'));

/** What stands between the first pair of tags, and the text without them. */
function takeElement(text: string, tag: string): { readonly content: string; readonly rest: string } {
  const opening = `<${tag}>`;
  const from = text.indexOf(opening);
  const to = from < 0 ? -1 : text.indexOf(`</${tag}>`, from + opening.length);
  if (to < 0) return { content: '', rest: text };
  return { content: text.slice(from + opening.length, to), rest: text.slice(0, from) + text.slice(to + opening.length + 1) };
}

function resultSegments(body: Lines): NoticeSegment[] {
  const opening = body.findIndex((line) => CONTENT_OPENING.test(line));
  const head = (opening < 0 ? body : body.slice(0, opening)).join('\n');
  const abortion = takeElement(head, 'abort-reason');
  const error = takeElement(abortion.rest, 'error');
  const segments = [...textSegment(abortion.content.replace(STILL_LIVE, '')), ...textSegment(error.content)];
  if (opening < 0) {
    const rest = error.rest.split('\n').filter((line) => !META.test(line));
    return [...segments, ...segment('text', rest)];
  }
  const kind = CONTENT_OPENING.exec(body[opening] ?? '')?.[1] === 'preview' ? 'preview' : 'output';
  const content = body.slice(opening + 1);
  const closing = content.findLastIndex((line) => CONTENT_CLOSING[kind].test(line));
  const report = segment('markdown', closing < 0 ? content : content.slice(0, closing));
  segments.push(...(kind === 'preview' ? report.map((part) => ({ ...part, truncated: true as const })) : report));
  if (closing < 0) return segments;
  const merge = takeElement(content.slice(closing + 1).join('\n'), 'merge-summary');
  return [...segments, ...textSegment(merge.content), ...textSegment(merge.rest)];
}

function sectionSegments(section: Lines): NoticeSegment[] {
  const opening = section.findIndex((line) => RESULT_OPENING.test(line));
  if (opening < 0) return segment('text', section);
  const before = segment('text', section.slice(0, opening));
  const rest = section.slice(opening + 1);
  const closing = rest.findLastIndex((line) => RESULT_CLOSING.test(line));
  if (closing >= 0) {
    const trailer = rest.slice(closing + 1).filter((line) => !isFollowUp(line));
    return [...before, ...resultSegments(rest.slice(0, closing)), ...segment('text', trailer)];
  }
  const end = rest.findLastIndex((line) => !isBlank(line) && !isFollowUp(line));
  return [...before, ...resultSegments(rest.slice(0, end + 1))];
}

export function asyncNoticeSegments(received: string): readonly NoticeSegment[] {
  const text = received.replace(/\r\n/g, '\n');
  const wrapper = PLAIN_NOTICE_OPENING.exec(text)?.[0].length ?? 0;
  const lines = text.slice(wrapper).split('\n');
  if (wrapper > 0) {
    const last = lines.findLastIndex((line) => !isBlank(line));
    if (/^(?:<|&lt;)\/system-notice>$/.test(lines[last]?.trim() ?? '')) lines.length = last;
  }
  let start = 0;
  let headed = false;
  let several = false;
  for (; start < lines.length; start++) {
    const line = lines[start]?.trim() ?? '';
    if (line === '') continue;
    const many = SEVERAL_JOBS.test(line);
    if (!many && !ONE_JOB.test(line) && !RESUME.test(line)) break;
    headed = true;
    several ||= many;
  }
  const body = lines.slice(start);
  if (wrapper === 0 && !headed && !body.some((line) => RESULT_OPENING.test(line)))
    return received.trim() === '' ? [] : [{ format: 'text', text: received }];
  const sections: string[][] = [[]];
  for (const line of body) {
    if (several && JOB_SEPARATOR.test(line.trim())) sections.push([]);
    else sections.at(-1)?.push(line);
  }
  return sections.flatMap(sectionSegments);
}

/** The segments of a notice, cut where their texts reach what a row can hold. */
export function capAsyncNoticeSegments(content: string): readonly NoticeSegment[] {
  const segments = asyncNoticeSegments(content);
  let left = SEGMENTS_LENGTH;
  if (segments.reduce((sum, { text }) => sum + text.length, 0) <= left) return segments;
  const kept: NoticeSegment[] = [];
  for (const part of segments) {
    if (part.text.length >= left) {
      kept.push({ ...part, text: cutText(part.text, left) });
      break;
    }
    kept.push(part);
    left -= part.text.length;
  }
  return kept;
}
