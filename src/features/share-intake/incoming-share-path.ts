import { hasNoLogin, readUrl } from '../../../lib/read-url';

/** The phone opens this address of the app when another app hands files over; the share page takes them in. */
const shareHost = 'expo-sharing';

/** Any other path comes back as it is. */
export function incomingSharePath(path: string): string {
  const url = readUrl(path);
  const isShare = url?.protocol === 'zezovur:' && url.host === shareHost && hasNoLogin(url) && /^\/?$/.test(url.pathname);
  return isShare ? '/share' : path;
}
