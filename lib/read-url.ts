/** Null for a text that is no address. */
export function readUrl(text: string, base?: string): URL | null {
  try {
    return new URL(text, base);
  } catch {
    return null;
  }
}

/** Whether no name and password stand in an address: whoever it leads to would get them. */
export const hasNoLogin = ({ username, password }: URL): boolean => username === '' && password === '';
