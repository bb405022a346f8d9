// What phones may not count on. A real computer, cloud and account service keep the same agreement as the sandbox, and say it in
// their own way wherever it leaves something open: so does the second dialect. Where the agreement is plain, both say the same.

/** What is left open, and how the second dialect has it. */
export const differences = {
  ids: ['names of sessions, messages, questions, files and runs of a program', 'have "/", ":", "+" and "%" in them'],
  numbers: ['names of keys, of accounts at a provider, of cards and of what was booked', 'are numbers'],
  figures: ['figures that may come as text', 'do, and texts that may be figures are'],
  talks: ["the key of a conversation with a friend's computer", 'names its owner and the one who asks'],
  staging: ['a file that was sent twice', 'has two names'],
  memory: ['files that were sent and requests that were taken', 'are forgotten when a program starts anew'],
  answers: ['the message that an answer was written in', 'keeps its name when the answer is complete'],
  acceptance: ['what is said of a prompt that was taken', 'is little more than its name'],
  forms: ['of the two forms that a session has in a list', 'each computer uses the other one'],
  envelopes: ["replies of a computer's friends service", 'come without an envelope'],
  nothing: ['fields that say nothing', 'are missing'],
  gaps: ['fields that only some records of a list have', 'are null in the others'],
  more: ['fields that nobody has heard of', 'stand in every record'],
  keys: ['the order of fields', 'is the other way round'],
  lists: ['the order of computers, sessions, models, apps and friends', 'is the other way round'],
  pages: ['of what was asked for', 'half comes at once'],
  times: ['times', 'have parts of a millisecond, or are written as dates'],
  clocks: ["a computer's clock", 'is a minute slow'],
  ends: ['the last page of a list', 'may be an empty one'],
  renewals: ['what a login is renewed with', 'stays the same'],
  silence: ['replies that nobody reads', 'are empty'],
  refusals: ['the name of a refusal', 'is another one and stands elsewhere'],
  statuses: ['the status of a refusal', 'is another one of its kind'],
  beats: ['a line without events', 'says half as often that it is there'],
  frames: ['events', 'come with CR LF, comments and no blank after a colon'],
  greetings: ['where the events stand when a line opens', 'is said once'],
  joining: ['a message that is being written then', 'is begun anew, with what it says so far'],
  stamps: ['when an event has happened', 'is not said'],
  places: ['the number of an event', 'stands beside it only'],
  kinds: ['events that nobody has heard of', 'come between the others'],
  letters: ['letters beyond ASCII', 'are written as numbers'],
  proxy: ['what a proxy does to replies', 'is a byte order mark, and 201 for 200'],
} as const;

export type Difference = keyof typeof differences;

export interface Dialect {
  /** May change while the world runs, as if other programs took the place of all. */
  isSecond: boolean;
  /** What is usual, or what the second dialect has in its place. */
  or<Value, Other = Value>(difference: Difference, usual: Value, instead: (usual: Value) => Other): Value | Other;
}

/** How often each difference was heard since this process began. */
export const heard = new Map<Difference, number>();

/** `SANDBOX_DIALECT=second` lets every new world speak it; names of differences in its place, as "ids,pages", only a part. */
export function createDialect(): Dialect {
  const wanted = process.env['SANDBOX_DIALECT'] ?? '';
  const only = wanted === '' || wanted === 'second' ? Object.keys(differences) : wanted.split(',');
  return {
    isSecond: wanted !== '',
    or(difference, usual, instead) {
      if (!this.isSecond || !only.includes(difference)) return usual;
      heard.set(difference, (heard.get(difference) ?? 0) + 1);
      return instead(usual);
    },
  };
}

/** How much comes at once of what was asked for. */
export const portionOf = (dialect: Dialect, limit: number): number => dialect.or('pages', limit, () => Math.ceil(limit / 2));
