import { createHash } from 'node:crypto';

/** SHA-256 as the system counts it: the app's own takes ten times as long. */
export const digestOf = (data: string | Uint8Array): string => createHash('sha256').update(data).digest('hex');
