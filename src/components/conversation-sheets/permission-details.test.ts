import { expect, it } from 'vitest';
import { buildDetailsPreview, formatPermissionDetails } from './permission-details';

it.each([
  [{ args: ['git', 'push', 2] }, [], 'git\npush\n2'],
  [{ args: ' ', command: ' ls -la ' }, ['ignored'], 'ls -la'],
  [{ cwd: '/tmp' }, ['a/*', 'b/*'], 'a/*\nb/*'],
  [{ cwd: '/tmp' }, [], '{\n  "cwd": "/tmp"\n}'],
  [{}, [], undefined],
  [{ size: 1n }, [], undefined],
])('%o and %o read as %j', (metadata, patterns, details) => {
  expect(formatPermissionDetails({ metadata, patterns })).toBe(details);
});

it('cuts what is longer than eight lines or 600 characters', () => {
  const lines = (count: number) => Array.from({ length: count }, (_, at) => `line ${at}`).join('\n');
  expect(buildDetailsPreview(lines(8))).toEqual({ preview: lines(8), truncated: false });
  expect(buildDetailsPreview(lines(9))).toEqual({ preview: `${lines(8)} …`, truncated: true });
  expect(buildDetailsPreview('x'.repeat(600)).truncated).toBe(false);
  expect(buildDetailsPreview('x'.repeat(601))).toEqual({ preview: `${'x'.repeat(600)} …`, truncated: true });
});
