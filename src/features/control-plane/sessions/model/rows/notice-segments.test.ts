import { expect, it } from 'vitest';
import { humanizeDurationMs, noticeJobLabel, noticeJobsOf } from '../projection/notice-jobs';
import { asyncNoticeSegments, capAsyncNoticeSegments, unwrapSystemNotice } from './notice-segments';

const lines = (...all: readonly string[]) => all.join('\n');
const live = ' — the agent is still live with its full context; message it via `write agent://ada` to resume instead of redoing the work.';

it.each([
  ['a plain text as it came', 'one\r\ntwo ', ['text: one\r\ntwo ']],
  [
    'several jobs without what only the model needs',
    lines(
      '<system-notice>',
      '2 background jobs have completed. Resume your work using the results below.',
      '',
      '── Job Ada ──',
      '<task-result id="1">',
      '<meta tokens="5"/>',
      '<error>half done</error>',
      '<output>',
      '',
      '# Report',
      '</output>',
      '<merge-summary>merged</merge-summary>',
      'more',
      '</task-result>',
      'Ada is now idle — write to it',
      'and this',
      '── Job Ben ──',
      'nothing to say',
      '</system-notice>',
    ),
    ['text: half done', 'markdown: # Report', 'text: merged', 'text: more', 'text: and this', 'text: nothing to say'],
  ],
  [
    'a preview as the beginning that it is, up to where it breaks off',
    lines(
      'Background job Ada has completed.',
      'Resume your work using the result below.',
      '<task-result>',
      `<abort-reason>stopped${live}</abort-reason>`,
      '<preview>',
      'part',
      '',
      'Agent: agent://ada',
    ),
    ['text: stopped', 'markdown… part'],
  ],
])('shows %s', (_name, notice, segments) => {
  expect(asyncNoticeSegments(notice).map(({ format, text, truncated }) => `${format}${truncated === true ? '…' : ':'} ${text}`)).toEqual(
    segments,
  );
});

it('keeps within what a row can hold', () => {
  const section = (text: string) => lines('── Job x ──', text);
  const notice = lines(
    '2 background jobs have completed. Resume your work using the results below.',
    section('a'.repeat(2000)),
    section('b'.repeat(48)),
    section('c'),
  );
  expect(capAsyncNoticeSegments(notice).map(({ text }) => text.length)).toEqual([2000, 48]);
  expect(capAsyncNoticeSegments(notice)[1]?.text.endsWith('b…')).toBe(true);
  expect([' &lt;system-notice kind="a">\n hi </system-notice> ', '<system-notice>open'].map(unwrapSystemNotice)).toEqual([
    'hi',
    '<system-notice>open',
  ]);
});

it('names jobs and their times', () => {
  expect([59_400, 59_500, 61_000, 3_600_000, 3_661_000, 0, -1].map(humanizeDurationMs)).toEqual([
    '59s',
    '1m',
    '1m01s',
    '1h',
    '1h01m',
    '0s',
    null,
  ]);
  expect([{ label: ' ', type: 'task' }, { jobId: 'j' }, {}].map(noticeJobLabel)).toEqual(['task', 'j', '后台任务']);
  expect([{ jobs: [] }, { jobs: [{ label: 'a' }, 1] }, { jobs: [{ label: 'a', durationMs: '5' }] }].map(noticeJobsOf)).toEqual([
    null,
    null,
    [{ label: 'a' }],
  ]);
});
