// What pages have read since the app began: a page that comes back has its last answer at once, while it asks anew. None of it is
// written down, and another owner finds nothing.

export interface LastAnswers {
  get(name: string): unknown;
  /** Taken before somebody asks: what then arrives for a former owner is kept nowhere. */
  keeper(name: string): (answer: unknown) => void;
}

export function createLastAnswers(capacity = 60) {
  let owner = '';
  let answers = new Map<string, unknown>();
  return {
    get: (name: string) => answers.get(name),
    keeper(name: string) {
      const own = answers;
      return (answer: unknown) => {
        own.delete(name);
        own.set(name, answer);
        const [oldest = ''] = own.keys();
        if (own.size > capacity) own.delete(oldest);
      };
    },
    bindOwner(next: string) {
      if (next === owner) return;
      owner = next;
      answers = new Map();
    },
  };
}
