// Where the link service answers, and what opens it.
import { withoutEnd } from '../../../../../lib/cut-text';
import { fieldsOf, isText, listOf } from '../../../../../lib/json';
import { hasNoLogin, readUrl } from '../../../../../lib/read-url';
import { LINK_CONTROL_PROTOCOL } from '../../../../../shared/link-control/link-control-session';

export interface LinkGrant {
  readonly token: string;
  /** Milliseconds since the epoch. */
  readonly expiresAt: number;
  /** Whether its login and its computer are still chosen. */
  readonly isCurrent: () => boolean;
}

const here = ['localhost', '127.0.0.1', '[::1]'];
const sealed: Readonly<Record<string, string>> = { 'wss:': 'https:', 'https:': 'https:' };
const open: Readonly<Record<string, string>> = { 'ws:': 'http:', 'http:': 'http:' };

/** For requests. Null unless nobody on the way can read them, or they stay on this machine. */
export function linkOrigin(address: string): string | null {
  const url = readUrl(address);
  if (url === null || !hasNoLogin(url) || url.search !== '' || url.hash !== '') return null;
  const scheme = sealed[url.protocol] ?? (here.includes(url.hostname) ? open[url.protocol] : undefined);
  return scheme === undefined ? null : `${scheme}//${url.host}`;
}

/** For the line itself. */
export function controlWsUrl(origin: string, path: string, deviceId: string): string {
  const query = new URLSearchParams({ protocol: LINK_CONTROL_PROTOCOL, role: 'phone', device_id: deviceId });
  return `${origin.replace(/^http/, 'ws')}${withoutEnd(path, '/')}?${String(query)}`;
}

/** Where the service wants the line to go; undefined for a reply that is none. */
export function readDiscovery(
  reply: unknown,
  asked: string,
): { readonly useLink: boolean; readonly origins: readonly string[] } | undefined {
  const { status, useLink, endpoints } = fieldsOf(reply);
  if (status !== 'healthy' || !Array.isArray(endpoints)) return undefined;
  const origins = listOf(endpoints).flatMap((one) => {
    const url = isText(one) ? readUrl(one) : null;
    const origin = url?.pathname === '/' ? linkOrigin(url.href) : null;
    // What was asked in secret is not answered in the open.
    return origin === null || (asked.startsWith('https:') && !origin.startsWith('https:')) ? [] : [origin];
  });
  return { useLink: useLink === true && origins.length > 0, origins };
}

/** How long to wait after this many failures: half of that time is left to chance, so that not all phones come back at once. */
export function linkReconnectDelay(failures: number, chance: number): number {
  const most = Math.min(30_000, 1000 * 2 ** Math.min(failures, 10));
  return Math.round(most / 2 + (chance * most) / 2);
}
