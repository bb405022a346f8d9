// Sends prompts, at most once each: what failed or stayed unclear is sent again only by the user, under the same id.

export interface Prompts {
  /** Once the connection is good: asks what became of the prompts that were never confirmed. */
  queryUnknown(): Promise<void>;
}
