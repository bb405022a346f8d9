/** Hands an address to the phone: the browser, the dialler, another app. */
export interface Links {
  /** Fails when nothing there takes it. To ask before would be no help: a phone denies apps that were not named to it in advance. */
  open(url: string): Promise<void>;
}
