// What a friend's code or link leads to: their card, or an invitation.

type InviteTarget = { readonly kind: 'user'; readonly orvoId: string } | { readonly kind: 'invite'; readonly ticket: string };

const SEGMENT = '([^\\s/?#]+)/?$';
const userCard = new RegExp(`^orvo://user/${SEGMENT}`, 'i');
const appLink = new RegExp(`^zezovur://invite/${SEGMENT}`, 'i');
const webPath = new RegExp(`^/u/${SEGMENT}`);

/** Null for everything else. `website` is the maker's, with or without "www." */
export function parseInviteTarget(scanned: string, website: string): InviteTarget | null {
  const text = scanned.trim();
  try {
    const [, user] = userCard.exec(text) ?? [];
    if (user !== undefined) {
      const orvoId = decodeURIComponent(user).trim().toLowerCase();
      return /^[a-z\d_]{2,32}$/.test(orvoId) ? { kind: 'user', orvoId } : null;
    }
    const [, segment] = appLink.exec(text) ?? webPath.exec(pathOnSite(text, website)) ?? [];
    const ticket = decodeURIComponent(segment ?? '').trim();
    return /^[\w-]{8,256}$/.test(ticket) ? { kind: 'invite', ticket } : null;
  } catch {
    return null;
  }
}

function pathOnSite(text: string, website: string): string {
  if (!/^https?:\/\//i.test(text)) return '';
  const { hostname, pathname } = new URL(text);
  const bare = (host: string) => host.replace(/^www\./, '');
  return bare(hostname) === bare(new URL(website).hostname) ? pathname : '';
}
