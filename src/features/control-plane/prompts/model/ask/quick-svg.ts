// Whether a drawing is there soon: a few letters can ask for minutes, or for ever.
import { MOST_LEVELS } from '../../../../../../lib/most-drawn';
import { SVG_ATTRIBUTE, SVG_TAG } from './ask-svg';
import { numbersIn, pathLength } from './line-length';

/** In letters of plain shapes. The longest drawing may hold some more than letters. */
const MOST_EFFORT = 65_536;
/** What else each takes. */
const SHAPE = 64;
const LETTER = 32;
const DASH = 16;
/** A name that the phone may not know, and looks for among all its letters. */
const FONT = 96;

/** Where these are, fonts are asked sign by sign. */
const JOINED = /[\p{M}\u200d]/gu;
const JOINED_LETTERS = 8;

/** Numbers that do not say by themselves how long something is. */
const MEASURE = /\d(?:%|em|ex|ch|rem|vw|vh|vmin|vmax|in|cm|mm|q|pt|pc)(?![a-z])/i;
const REFERENCE = /url\(#([^)]*)\)/;

const sumOf = (numbers: readonly number[]) => numbers.reduce((sum, number) => sum + Math.abs(number), 0);

/** How long its line is at most; of letters, and of what depends on something else, nobody knows. */
function lineOf(name: string, attributes: ReadonlyMap<string, string>): number {
  const number = (key: string) => {
    const text = attributes.get(key) ?? '0';
    return MEASURE.test(text) ? Infinity : (numbersIn(text)[0] ?? 0);
  };
  switch (name) {
    case 'path':
      return pathLength(attributes.get('d') ?? '');
    case 'polyline':
    case 'polygon':
      return pathLength(`M${attributes.get('points')}z`);
    case 'line':
      return Math.hypot(number('x2') - number('x1'), number('y2') - number('y1'));
    case 'rect':
      return 2 * (number('width') + number('height'));
    case 'circle':
      return 2 * Math.PI * number('r');
    case 'ellipse':
      return 2 * Math.PI * Math.max(number('rx'), number('ry'));
    case 'text':
    case 'tspan':
      return Infinity;
    default:
      return 0;
  }
}

/** Dashes on each unit of a line. */
function dashesPerUnit(dashes: string): number {
  const numbers = numbersIn(dashes);
  const whole = sumOf(numbers);
  if (MEASURE.test(dashes)) return Infinity;
  return whole > 0 ? numbers.length / (2 * whole) : 0;
}

interface Open {
  /** Of the lines within it that say nothing else. */
  readonly dashes: number;
  /** The mask or clip that it belongs to; "" for what is drawn itself. */
  readonly cutter: string;
}

function effortOf(name: string, attributes: ReadonlyMap<string, string>, dashes: number): number {
  const fonts = attributes.get('font-family')?.split(',').length ?? 0;
  return SHAPE + fonts * FONT + (dashes > 0 ? dashes * lineOf(name, attributes) * DASH : 0);
}

const effortOfText = (text: string) => (text.length + (text.match(JOINED)?.length ?? 0) * JOINED_LETTERS) * LETTER;

/** Whether a safe drawing is also drawn soon. Otherwise it is left out. */
export function isQuickSvg(markup: string): boolean {
  const open: Open[] = [];
  const efforts = new Map<string, number>();
  /** How often each mask and clip cuts something, and is drawn anew for that. */
  const uses = new Map([['', 1]]);
  let end = 0;
  for (const { 0: tag, 1: slash, 2: name = '', 3: rest = '', index } of markup.matchAll(SVG_TAG)) {
    const around = open.at(-1) ?? { dashes: 0, cutter: '' };
    const add = (cutter: string, effort: number) => efforts.set(cutter, (efforts.get(cutter) ?? 0) + effort);
    add(around.cutter, effortOfText(markup.slice(end, index).trim()));
    end = index + tag.length;
    if (slash === '/') {
      open.pop();
      continue;
    }
    const attributes = new Map(Array.from(rest.matchAll(SVG_ATTRIBUTE), ([, key = '', quoted, other]) => [key, quoted ?? other ?? '']));
    const isCutter = name === 'mask' || name === 'clipPath';
    const cutter = (isCutter && attributes.get('id')) || around.cutter;
    const given = attributes.get('stroke-dasharray');
    const dashes = given === undefined ? around.dashes : dashesPerUnit(given);
    add(cutter, tag.length + effortOf(name, attributes, dashes));
    for (const key of ['mask', 'clip-path']) {
      const [, used] = REFERENCE.exec(attributes.get(key) ?? '') ?? [];
      if (used === undefined) continue;
      // One mask within another can lead back to the first, or have it drawn a million times.
      if (isCutter || cutter !== '') return false;
      uses.set(used, (uses.get(used) ?? 0) + 1);
    }
    if (!rest.endsWith('/')) open.push({ dashes, cutter });
    if (open.length > MOST_LEVELS) return false;
  }
  let all = 0;
  for (const [id, effort] of efforts) all += effort * (uses.get(id) ?? 0);
  return all <= MOST_EFFORT;
}
