const MAX_LENGTH = 160;

/** What the log may keep of a failure: no addresses, no tokens. */
export const redact = (text: string): string =>
  text
    .replace(/https?:\/\/\S+/gi, '[redacted]')
    .replace(/Bearer\s+\S+/gi, '[redacted]')
    .slice(0, MAX_LENGTH);
