// Whether a text matches the pattern of a form field.
//
// Assistants write these patterns, and a script engine tries one way through them after another: `(\w+\s?)+` and thirty letters
// would hold up the app for minutes, at every keystroke. Here all ways are followed at once, from place to place in the text, and
// the engine only says what a single character is.

/** From the places in the text that a match has come to, those that it can come to next. */
type Step = (from: ReadonlySet<number>) => ReadonlySet<number>;

/** Patterns are written for the browser's mode with sets; the phone's engine has only the one before it. */
const MODE = (() => {
  try {
    return new RegExp('', 'v').flags;
  } catch {
    return 'u';
  }
})();

/** References back, options and sets of texts are rare: they are left to the engine, unless it may not come to an end. */
const RARE = /\\[1-9kq]|\(\?[ims-]/;
const REPEATED_GROUP = /\)[*+{]/;

/** More than any form needs, and over before a key stroke is felt. Beyond it the text is for the computer to judge. */
const MOST_STEPS = 20_000;
/** The engine may have to try one way for each place of each repetition, and goes through the text on each. */
const isTooMuch = (pattern: string, text: string) => text.length ** (1 + (pattern.match(/[*+?{|]/g) ?? []).length) > 50 * MOST_STEPS;

const GROUP = /\((?:\?(?:[:=!]|<[=!]|<[^>]*>))?/y;
const CHARACTER =
  /\\(?:[pPu]\{[^}]*\}|u[dD][89abAB][\da-fA-F]{2}\\u[dD][c-fC-F][\da-fA-F]{2}|u[\da-fA-F]{4}|x[\da-fA-F]{2}|c[a-zA-Z]|.)|[^\\]/suy;
const TIMES = /(?:([*+?])|\{(\d+)(,?)(\d*)\})\??/y;

/** How long the class is that begins at `start`; with sets, classes hold classes. */
function classLength(pattern: string, start: number): number {
  let open = 0;
  let at = start;
  do {
    const sign = pattern[at];
    if (sign === '\\') at++;
    else if (sign === ']') open--;
    else if (sign === '[' && (open === 0 || MODE === 'v')) open++;
    at++;
  } while (open > 0);
  return at - start;
}

/** The steps of a pattern that the engine has found to be one. */
function readSteps(pattern: string, text: string): Step {
  let at = 0;
  let left = MOST_STEPS;
  const counted =
    (step: Step): Step =>
    (from) => {
      left -= from.size + 1;
      if (left < 0) throw new Error('too_many_steps');
      return step(from);
    };
  const take = (form: RegExp) => {
    form.lastIndex = at;
    const found = form.exec(pattern);
    at += found?.[0].length ?? 0;
    return found;
  };

  const readCharacter = (): Step => {
    const start = at;
    if (pattern[at] === '[') at += classLength(pattern, at);
    else take(CHARACTER);
    const character = new RegExp(pattern.slice(start, at), `${MODE}y`);
    return (from) => {
      const to = new Set<number>();
      for (const place of from) {
        character.lastIndex = place;
        if (character.test(text)) to.add(character.lastIndex);
      }
      return to;
    };
  };

  const readGroup = (): Step => {
    const opening = take(GROUP)?.[0];
    const inner = readChoice();
    at++;
    if (opening === '(?<=' || opening === '(?<!') {
      let ends: ReadonlySet<number> | undefined;
      return (from) => {
        const known = (ends ??= inner(new Set(Array.from({ length: text.length + 1 }, (_, place) => place))));
        return new Set([...from].filter((place) => known.has(place) === (opening === '(?<=')));
      };
    }
    if (opening !== '(?=' && opening !== '(?!') return inner;
    return (from) => new Set([...from].filter((place) => inner(new Set([place])).size > 0 === (opening === '(?=')));
  };

  const readRepeated = (): Step => {
    const step = counted(pattern[at] === '(' ? readGroup() : readCharacter());
    const times = take(TIMES);
    if (times === null) return step;
    const [, sign, count = sign === '+' ? '1' : '0', comma, limit] = times;
    const most = sign === '?' ? 1 : limit ? Number(limit) : sign === undefined && comma === '' ? Number(count) : Infinity;
    // More rounds than there are characters change nothing any more.
    const least = Math.min(Number(count), text.length + 1);
    return (from) => {
      let places = from;
      for (let round = 0; round < least && places.size > 0; round++) places = step(places);
      const reached = new Set(places);
      for (let round = Number(count); round < most && places.size > 0; round++) {
        places = new Set([...step(places)].filter((place) => !reached.has(place)));
        for (const place of places) reached.add(place);
      }
      return reached;
    };
  };

  const readSequence = (): Step => {
    const steps: Step[] = [];
    while (at < pattern.length && pattern[at] !== '|' && pattern[at] !== ')') steps.push(readRepeated());
    return counted((from) => steps.reduce((places, step) => step(places), from));
  };

  const readChoice = (): Step => {
    const choices = [readSequence()];
    while (pattern[at] === '|') {
      at++;
      choices.push(readSequence());
    }
    return (from) => new Set(choices.flatMap((choice) => [...choice(from)]));
  };

  return readChoice();
}

/** Whether the whole text matches. A pattern that cannot be read, or not in time, allows everything. */
export function matchesAskPattern(text: string, pattern: string): boolean {
  try {
    // On its own first: a stray bracket must not close the group around it.
    new RegExp(pattern, MODE);
    if (!RARE.test(pattern)) return readSteps(pattern, text)(new Set([0])).has(text.length);
    return REPEATED_GROUP.test(pattern) || isTooMuch(pattern, text) || new RegExp(`^(?:${pattern})$`, MODE).test(text);
  } catch {
    return true;
  }
}
