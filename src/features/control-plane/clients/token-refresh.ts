// One refresh of the account's token for all calls that find it expired, and the way from an old token to the new one.

/** Answers a new access token, or null when none can be had. */
export type RefreshToken = () => Promise<string | null>;

export interface TokenRefresh {
  /**
   * The result takes the handler back. With `isOfThisLogin` a call gets a new token only when the one that it used was
   * given to the login that is signed in now: what began under one account never goes on under another.
   */
  registerTokenRefreshHandler(refresh: RefreshToken, isOfThisLogin?: (token: string) => boolean): () => void;
  /** Joins the refresh under way or starts one; `used` is the token that was refused. */
  ensureFreshToken(used?: string): Promise<string | null>;
  /** The token that took the place of an older one, else the one given. */
  newestOf(token: string): string;
  replaced(older: readonly string[], token: string): void;
  /** Every login and logout calls it: a token of the login before leads nowhere. */
  forgetTokens(): void;
}

const MAX_ALIASES = 8;

export function createTokenRefresh(): TokenRefresh {
  let registered: { readonly refresh: RefreshToken; readonly isOfThisLogin: (token: string) => boolean } | undefined;
  let underWay: Promise<string | null> | undefined;
  const newer = new Map<string, string>();

  const start = () => {
    const flight = Promise.resolve()
      .then(() => registered?.refresh() ?? null)
      .finally(() => {
        underWay = undefined;
      });
    underWay = flight;
    return flight;
  };

  return {
    registerTokenRefreshHandler(refresh, isOfThisLogin = () => true) {
      const own = { refresh, isOfThisLogin };
      registered = own;
      return () => {
        if (registered === own) registered = undefined;
      };
    },
    async ensureFreshToken(used) {
      if (registered === undefined || (used !== undefined && !registered.isOfThisLogin(used))) return null;
      return underWay ?? start();
    },
    newestOf: (token) => newer.get(token) ?? token,
    replaced(older, token) {
      for (const old of older) newer.set(old, token);
      for (const old of newer.keys()) if (newer.size > MAX_ALIASES) newer.delete(old);
    },
    forgetTokens() {
      newer.clear();
    },
  };
}
