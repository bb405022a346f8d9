// What a mini app consists of on the phone comes over any road, but only in small pieces through the cloud,
// and nothing of it is used unless it is byte for byte what the computer declared.
import { tellUser } from '../../lib/coded-error';
import { fieldsOf, textOr } from '../../lib/json';
import { decodeBase64 } from './base64';

const APP_SHELL_RELAY_MAX_BYTES = 2_097_152;

/** Request options that refuse a large reply unless it came over the local network or a direct data channel. */
export function appShellReadOptions(isDirect: () => boolean) {
  let exempt = false;
  const onBytes = (count: number) => {
    if (!exempt && count > APP_SHELL_RELAY_MAX_BYTES) throw tellUser('应用骨架超过2 MiB，请使用直连', { code: 'app_shell_too_large' });
  };
  return {
    directOnly: false,
    onTransport(label: string) {
      exempt = label === 'lan' || (label === 'dc' && isDirect());
    },
    onArriving: onBytes,
    onBytes,
  };
}

const broken = (text: string) => tellUser(text, { code: 'app_shell_integrity' });

/** The last four characters: whole, or padded with all unused bits zero. */
const TAIL = /(?:[^=]{4}|[^=]{2}[AEIMQUYcgkosw048]=|[^=][AQgw]==)$/;

function canonicalBytes(text: unknown): Uint8Array {
  if (typeof text === 'string' && text.length % 4 === 0 && TAIL.test(text.slice(-4))) {
    try {
      return decodeBase64(text);
    } catch {
      // Reported below like every other fault of the encoding.
    }
  }
  throw broken('应用静态包编码无效');
}

/** A mini app's package as the computer sent it. */
interface AppShellBundle {
  readonly archive: Uint8Array;
  /** In lower case. */
  readonly sha256: string;
  readonly version: string;
  readonly contentHash: string;
  /** What the archive must hold; nobody has looked at it yet. */
  readonly files: unknown;
}

/** `digest` answers SHA-256 in lower-case hexadecimal digits. */
export async function verifyAppShellBundle(
  reply: unknown,
  digest: (bytes: Uint8Array) => string | Promise<string>,
): Promise<AppShellBundle> {
  const { sha256, zipBase64, version, contentHash, files } = fieldsOf(reply);
  if (typeof sha256 !== 'string' || !/^[0-9a-f]{64}$/i.test(sha256)) throw broken('应用静态包SHA校验失败');
  const archive = canonicalBytes(zipBase64);
  if ((await digest(archive)) !== sha256.toLowerCase()) throw broken('应用静态包SHA校验失败');
  if (typeof version !== 'string' || version === '') throw broken('bundle 载荷形状非法');
  return { archive, sha256: sha256.toLowerCase(), version, contentHash: textOr(contentHash, ''), files };
}

export function verifyAppShellIcon<Reply>(reply: Reply): Reply {
  const { contentType, dataBase64 } = fieldsOf(reply);
  if (typeof contentType !== 'string' || !/^image\/[a-z\d.+-]+$/i.test(contentType)) throw broken('应用图标格式无效');
  canonicalBytes(dataBase64);
  return reply;
}
