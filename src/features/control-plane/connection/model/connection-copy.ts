// What people read about the connection, in Chinese and in English. The device's language chooses the half.
import { connectionCopyEn } from './connection-copy-en';
import { connectionCopyZh, type ConnectionCopy } from './connection-copy-zh';

export type ConnectionLocale = 'zh' | 'en';

export const CONNECTION_COPY: Readonly<Record<ConnectionLocale, ConnectionCopy>> = { zh: connectionCopyZh, en: connectionCopyEn };

/** Only saved data shows and recovery waits for the user. */
export const RUNTIME_RECOVERY_NOTICE = '内容可看，点此重新连接';
export const RUNTIME_RETRY_EXHAUSTED_NOTICE = '连接重试已耗尽，请手动重试';

export const resolveConnectionLocale = (locale = ''): ConnectionLocale => (locale.trim().toLowerCase().startsWith('en') ? 'en' : 'zh');
