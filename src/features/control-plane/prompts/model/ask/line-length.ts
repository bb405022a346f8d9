// How long the line of a shape is at most, in its own units: so many dashes it can have.

const NUMBER = '[+-]?(?:\\d+(?:\\.\\d*)?|\\.\\d+)(?:e[+-]?\\d+)?';
const NUMBERS = new RegExp(NUMBER, 'gi');
const NEXT_NUMBER = new RegExp(`[\\s,]*(${NUMBER})`, 'iy');
const NEXT_FLAG = /[\s,]*([01])/y;
/** The "e" of a number is no command. */
const COMMAND = /([achlmqstvz])([^achlmqstvz]*)/gi;

/** How many numbers each command takes for one piece of the line. */
const TAKES: Readonly<Record<string, number>> = { m: 2, l: 2, h: 1, v: 1, c: 6, s: 4, q: 4, t: 2, a: 7 };

export const numbersIn = (text: string): readonly number[] => (text.match(NUMBERS) ?? []).map(Number);

/** The two flags of an arc need nothing between them and the numbers around. */
function arcsIn(text: string): readonly number[] {
  const numbers: number[] = [];
  for (let at = 0; ;) {
    const next = [3, 4].includes(numbers.length % 7) ? NEXT_FLAG : NEXT_NUMBER;
    next.lastIndex = at;
    const [whole, number] = next.exec(text) ?? [];
    if (whole === undefined) return numbers;
    numbers.push(Number(number));
    at += whole.length;
  }
}

type Point = readonly [x: number, y: number];
const distance = ([x, y]: Point, [u, v]: Point) => Math.hypot(u - x, v - y);

/** Radii that do not reach from one end to the other grow until they do. */
function arcLength(from: Point, to: Point, [rx = 0, ry = 0]: readonly number[]): number {
  const half = distance(from, to) / 2;
  if (rx === 0 || ry === 0) return 2 * half;
  return 2 * Math.PI * Math.max(Math.abs(rx), Math.abs(ry)) * Math.max(1, half * Math.hypot(1 / rx, 1 / ry));
}

interface Pen {
  readonly at: Point;
  /** The last point that bent the line: the next curve may go on from there. */
  readonly bend: Point;
}

/** Where a piece of the line leads, over the points that bend it. */
function pointsOf(command: string, numbers: readonly number[], { at, bend }: Pen, isRelative: boolean): readonly Point[] {
  const [left, top] = isRelative ? at : [0, 0];
  const [first = 0] = numbers;
  if (command === 'h') return [[left + first, at[1]]];
  if (command === 'v') return [[at[0], top + first]];
  const points: Point[] = command === 's' || command === 't' ? [[2 * at[0] - bend[0], 2 * at[1] - bend[1]]] : [];
  for (let pair = command === 'a' ? 5 : 0; pair < numbers.length; pair += 2)
    points.push([left + (numbers[pair] ?? 0), top + (numbers[pair + 1] ?? 0)]);
  return points;
}

/** A curve is never longer than the way over the points that bend it. */
export function pathLength(path: string): number {
  let length = 0;
  let start: Point = [0, 0];
  let pen: Pen = { at: start, bend: start };
  for (const [, letter = '', rest = ''] of path.matchAll(COMMAND)) {
    const command = letter.toLowerCase();
    if (command === 'z') {
      length += distance(pen.at, start);
      pen = { at: start, bend: start };
    }
    const numbers = command === 'a' ? arcsIn(rest) : numbersIn(rest);
    const size = TAKES[command] ?? Infinity;
    for (let from = 0; from + size <= numbers.length; from += size) {
      const given = numbers.slice(from, from + size);
      const points = pointsOf(command, given, pen, letter === command);
      const end = points.at(-1) ?? pen.at;
      const isMove = command === 'm' && from === 0;
      if (isMove) start = end;
      else if (command === 'a') length += arcLength(pen.at, end, given);
      else for (const [place, point] of points.entries()) length += distance(points[place - 1] ?? pen.at, point);
      pen = { at: end, bend: points.at(-2) ?? end };
    }
  }
  return length;
}
