/** The signed-in person as the account service describes them. */
export interface AccountUser {
  readonly id: string;
  readonly name: string;
  /** Holds the phone number, or "Orvo account" when there is none. */
  readonly email: string;
  readonly avatar?: string;
  readonly enterprise?: { readonly id: string; readonly name: string };
}
