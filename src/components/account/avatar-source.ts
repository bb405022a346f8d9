// Avatars come from outside: which of them may be loaded or drawn, and how.
import { decodeBase64 } from '../../../shared/mobile-net-core/base64';

type AvatarSource = { readonly kind: 'image'; readonly uri: string } | { readonly kind: 'svg'; readonly xml: string };

const longestDecoded = 2_097_152;
const longestDataUrl = 3 * longestDecoded + 256;
const brokenEscape = /%(?![\da-f]{2})/i;

/** A web address, a path of the account service, or a "data:" URL with the picture in it. Null for anything doubtful. */
export function resolveAvatarSource(avatar: string | undefined, accountBaseUrl: string): AvatarSource | null {
  const text = avatar?.trim() ?? '';
  if (text === '') return null;
  try {
    if (/^data:/i.test(text)) return text.length > longestDataUrl ? null : dataSource(text);
    // oxlint-disable-next-line no-control-regex
    if (text.startsWith('//') || /[\u0000- \\]/.test(text) || brokenEscape.test(text)) return null;
    const absolute = /^https?:\/\//i.test(text);
    if (!absolute && /^[a-z][a-z\d+.-]*:/i.test(text)) return null;
    const url = absolute ? webUrl(text) : webUrl(text, `${webUrl(accountBaseUrl).origin}/`);
    return { kind: 'image', uri: url.href };
  } catch {
    return null;
  }
}

function webUrl(text: string, base?: string): URL {
  const url = new URL(text, base);
  if (!/^https?:$/.test(url.protocol) || url.hostname === '' || url.username !== '' || url.password !== '') throw new Error('refused');
  return url;
}

function dataSource(text: string): AvatarSource | null {
  const comma = text.indexOf(',');
  const payload = text.slice(comma + 1);
  const head = text.slice('data:'.length, comma).toLowerCase();
  // Empty pieces say nothing, and a hostile text may hold millions of them.
  const [type = '', ...parameters] = head.replace(/;+/g, ';').replace(/;$/, '').split(';');
  const encodings = parameters.filter((piece) => piece === 'base64').length;
  const known = parameters.every((piece) => ['base64', 'utf8', 'charset=utf-8'].includes(piece));
  if (comma < 0 || payload === '' || !/^image\/[\w.+-]+$/.test(type) || !known || encodings > 1) return null;
  const encoded = encodings === 1;
  if (encoded && !isStrictBase64(payload)) return null;
  if (type !== 'image/svg+xml') {
    return encoded || (/^[!#-;=?-[\]-~]+$/.test(payload) && !brokenEscape.test(payload)) ? { kind: 'image', uri: text } : null;
  }
  const xml = encoded ? new TextDecoder('utf-8', { fatal: true }).decode(decodeBase64(payload)) : decodeURIComponent(payload);
  const drawing = xml.replace(/^\s*<\?xml[^>]*>/, '').trimStart();
  return /^<svg[\s>]/i.test(drawing) ? { kind: 'svg', xml: drawing } : null;
}

/** Nothing but the alphabet, whole groups where it is padded, and no bits left over. */
function isStrictBase64(text: string): boolean {
  if (!/^[A-Za-z\d+/]+={0,2}$/.test(text) || (text.endsWith('=') && text.length % 4 !== 0)) return false;
  const length = text.indexOf('=') < 0 ? text.length : text.indexOf('=');
  if (Math.floor((length * 3) / 4) > longestDecoded) return false;
  const last = text.charAt(length - 1);
  return [true, false, 'AQgw'.includes(last), 'AEIMQUYcgkosw048'.includes(last)][length % 4] === true;
}
