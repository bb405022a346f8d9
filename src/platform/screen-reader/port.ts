export interface ScreenReader {
  /** Reads a text out when it has ended what it is reading. Nothing happens where none runs. */
  say(text: string): void;
}
