/** The phone opens this address of the app when another app hands files over; the share page takes them in. */
const shareHost = 'expo-sharing';

/** Any other path comes back as it is. */
export function incomingSharePath(path: string): string {
  try {
    const { protocol, host, username, password, pathname } = new URL(path);
    const isShare = protocol === 'zezovur:' && host === shareHost && username === '' && password === '' && /^\/?$/.test(pathname);
    return isShare ? '/share' : path;
  } catch {
    return path;
  }
}
