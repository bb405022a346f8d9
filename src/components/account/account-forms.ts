// What the forms of a signed-out user ask of the account service.

/** A reply that must say so when it worked. */
export type Confirmed = { readonly ok?: unknown } | null | undefined;

export interface AccountForms {
  sendLoginCode(accountBaseUrl: string, phone: string): Promise<unknown>;
  sendResetPasswordCode(accountBaseUrl: string, phone: string): Promise<Confirmed>;
  resetPassword(accountBaseUrl: string, phone: string, code: string, newPassword: string): Promise<Confirmed>;
}
