// One refresh of the account's token for all calls that find it expired, and the way from an old token to the new one.

/** Answers a new access token, or null when none can be had. */
type RefreshToken = () => Promise<string | null>;

export interface TokenRefresh {
  /**
   * The result takes the handler back. With `isOfThisLogin` a call gets a new token only when the one that it used was
   * given to the login that is signed in now: what began under one account never goes on under another.
   */
  registerTokenRefreshHandler(refresh: RefreshToken, isOfThisLogin?: (token: string) => boolean): () => void;
  /**
   * For a call whose token was refused: the token that has taken its place, else that of the refresh under way, else that of
   * a new refresh. Null when there is none.
   */
  ensureFreshToken(used: string): Promise<string | null>;
  /** The token that took the place of an older one, else the one given. */
  newestOf(token: string): string;
  /** Every login and logout calls it: a token of the login before leads nowhere. */
  forgetTokens(): void;
}

const MAX_REPLACED = 8;

export function createTokenRefresh(): TokenRefresh {
  let registered: { readonly refresh: RefreshToken; readonly isOfThisLogin: (token: string) => boolean } | undefined;
  let underWay: Promise<string | null> | undefined;
  /** From each replaced token to the newest. */
  let newest = new Map<string, string>();

  const start = () => {
    const flight = Promise.resolve()
      .then(() => registered?.refresh() ?? null)
      .finally(() => {
        underWay = undefined;
      });
    underWay = flight;
    return flight;
  };
  const replace = (used: string, fresh: string) => {
    for (const [old, token] of newest) if (token === used) newest.set(old, fresh);
    newest.set(used, fresh);
    newest.delete(fresh);
    for (const old of newest.keys()) if (newest.size > MAX_REPLACED) newest.delete(old);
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
      if (registered?.isOfThisLogin(used) !== true) return null;
      // When many calls went out with an expired token, the last of them may fail long after the refresh.
      const known = newest.get(used);
      if (known !== undefined) return known;
      const replaced = newest;
      const fresh = await (underWay ?? start());
      if (fresh !== null && replaced === newest) replace(used, fresh);
      return fresh;
    },
    newestOf: (token) => newest.get(token) ?? token,
    forgetTokens() {
      newest = new Map();
    },
  };
}
