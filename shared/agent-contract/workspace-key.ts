// When two spellings of a path name the same workspace. That depends on the computer, not on the phone.
import { withoutEnd } from '../../lib/cut-text';

const POSIX = new Set(
  'posix darwin mac macos mac-os osx linux freebsd openbsd netbsd dragonfly sunos solaris illumos aix android ios haiku cygwin'.split(' '),
);

export function workspaceHostPlatformOf(platform = ''): 'windows' | 'posix' | 'unknown' {
  const name = platform
    .trim()
    .toLowerCase()
    .replace(/[_\s]+/g, '-');
  // Separators are hyphens by now: "Linux x86_64" is "linux-x86-64" and matches by its part, while
  // "mac-os-x" matches nothing and stays unknown.
  if (name === 'win32' || name.includes('windows')) return 'windows';
  return POSIX.has(name) || /darwin|macos|linux/.test(name) ? 'posix' : 'unknown';
}

/**
 * Ignores case for Windows, and for an unknown host when the path starts with a drive: "D:\Work"
 * gives "d:/work". The key serves comparison only, as the root "/" becomes empty.
 */
export function workspaceKeyOf(path: string, platform?: string): string {
  const key = withoutEnd(path.replace(/\\/g, '/'), '/');
  const host = workspaceHostPlatformOf(platform);
  return host === 'windows' || (host === 'unknown' && /^[a-z]:\//i.test(key)) ? key.toLowerCase() : key;
}

export function sameWorkspaceKey(a: string, b: string, platform?: string): boolean {
  return workspaceKeyOf(a, platform) === workspaceKeyOf(b, platform);
}
