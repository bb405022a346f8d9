/*
 * Checks how a platform's name decides the comparison of paths, and then how choosing a workspace
 * uses that comparison to reorder the recent ones and to bring back removed entries.
 */
import { expect, it } from 'vitest';
import { workspaceHostPlatformOf, workspaceKeyOf } from './workspace-key';
import { projectWorkspaceSelection } from './workspace-selection';

it('compares workspaces as their computer does', () => {
  const platforms = ['Windows_NT', 'WIN32', 'Darwin', 'Linux x86_64', 'Mac OS X', 'cygwin', '', undefined];
  expect(platforms.map(workspaceHostPlatformOf)).toEqual([
    'windows',
    'windows',
    'posix',
    'posix',
    'unknown',
    'posix',
    'unknown',
    'unknown',
  ]);
  const keys = [
    workspaceKeyOf('C:\\Users\\Me\\', 'win32'),
    workspaceKeyOf('/home/Me', 'linux'),
    workspaceKeyOf('/'),
    workspaceKeyOf('D:\\Work'),
  ];
  // Without its last slash "C:" no longer looks like a drive path, so with no platform given it
  // keeps its case.
  expect([...keys, workspaceKeyOf('C:\\')]).toEqual(['c:/users/me', '/home/Me', '', 'd:/work', 'C:']);

  const recents = ['/a', 'C:\\Work', '/b', '/c', '/d', '/e', '/f', '/g'];
  // Two spellings of the chosen workspace: the first entry holds nothing but the removal and
  // disappears, the second keeps its pin.
  const meta = { 'c:/work': { removed: true }, '/a': { removed: true }, 'C:/WORK/': { removed: true, pinned: 7 } };
  expect(projectWorkspaceSelection({ recents, meta }, 'c:\\work', 'win32')).toEqual({
    current: 'c:\\work',
    recents: ['c:\\work', '/a', '/b', '/c', '/d', '/e', '/f', '/g'],
    meta: { '/a': { removed: true }, 'C:/WORK/': { pinned: 7 } },
  });
  const untouched = projectWorkspaceSelection({ recents, meta }, '/new', 'linux');
  expect([untouched.recents.length, untouched.meta]).toEqual([8, meta]);
  // With nothing to restore, the very same object comes back, not a copy.
  expect(untouched.meta).toBe(meta);
});
