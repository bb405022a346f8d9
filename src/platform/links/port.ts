/** Hands an address to the phone: the browser, the dialler, another app. */
export interface Links {
  canOpen(url: string): Promise<boolean>;
  open(url: string): Promise<void>;
}
