/** How much of a text is read out. Whoever wants to hear more goes to where it stands. */
export const LONGEST_SAID = 600;

export interface ScreenReader {
  /** Reads a text out when it has ended what it is reading. Nothing happens where none runs. */
  say(text: string): void;
}
