/** The app's other pages in the same browser. They share what is saved. A phone has none. */
export interface OtherPages {
  tell(word: string): void;
  /** Hears what the others tell, never what this page does. The first to listen also hears the last word since the page began to load. */
  subscribe(listener: (word: string) => void): () => void;
}
