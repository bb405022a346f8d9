/** What a scenario can do besides driving the app: say what it saw. It fails by throwing (`node:assert`). */
export interface Stage {
  say(line: string): void;
  /** The words after the scenario's name on the command line. */
  readonly words: readonly string[];
  /** Among the tests: a part of what is alike will do. */
  readonly isShort?: boolean;
}

/** A story that proves a promise, against the sandbox. One file each, named as it is called: `npm run scenario -- <name>`. */
export interface Scenario {
  /** One line for the list. */
  readonly about: string;
  run(stage: Stage): Promise<void>;
}
