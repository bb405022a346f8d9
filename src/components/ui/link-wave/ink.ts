// Colours as numbers, so that one can lead over to another.

export interface Ink {
  readonly red: number;
  readonly green: number;
  readonly blue: number;
  readonly alpha: number;
}

const DEFAULT: Ink = { red: 168, green: 85, blue: 247, alpha: 1 };

/** "#abc", "#aabbcc", "rgb(…)" and the like; any other way to name a colour gives the fallback. */
export function readInk(value: unknown, fallback = DEFAULT): Ink {
  if (typeof value !== 'string') return fallback;
  const text = value.trim();
  const digits = /^#([\da-f]{3,4}|[\da-f]{6}|[\da-f]{8})$/i.exec(text)?.[1];
  if (digits !== undefined) {
    const full = digits.length < 5 ? digits.replace(/./g, '$&$&') : digits;
    const [red = 0, green = 0, blue = 0, alpha = 255] = (full.match(/../g) ?? []).map((pair) => Number.parseInt(pair, 16));
    return { red, green, blue, alpha: alpha / 255 };
  }
  const inside = /^rgba?\((.*)\)$/i.exec(text)?.[1] ?? '';
  const [red, green, blue, alpha] = Array.from(inside.matchAll(/([\d.]+)(%?)/g), ([, number, percent]) => [
    Number(number),
    percent === '%',
  ]) as [number, boolean][];
  if (red === undefined || green === undefined || blue === undefined) return fallback;
  const part = ([number, isPercent]: [number, boolean]) => Math.min(255, isPercent ? number * 2.55 : number);
  return {
    red: part(red),
    green: part(green),
    blue: part(blue),
    alpha: alpha === undefined ? 1 : Math.min(1, alpha[1] ? alpha[0] / 100 : alpha[0]),
  };
}

export function mixInk(from: Ink, to: Ink, amount: number): string {
  const share = Math.min(1, Math.max(0, amount));
  const mix = (part: keyof Ink) => from[part] + (to[part] - from[part]) * share;
  const [red, green, blue] = (['red', 'green', 'blue'] as const).map((part) => Math.round(mix(part)));
  return `rgba(${red},${green},${blue},${Math.round(mix('alpha') * 1000) / 1000})`;
}

const distance = (a: Ink, b: Ink) => Math.max(...(['red', 'green', 'blue'] as const).map((part) => Math.abs(a[part] - b[part])));

const BLACK: Ink = { red: 0, green: 0, blue: 0, alpha: 1 };
const WHITE: Ink = { red: 255, green: 255, blue: 255, alpha: 1 };
const PEAK = 0.82;

/** What a link brightens to: always something that differs from it. */
export function linkWavePeak(link: Ink, feedback: Ink, text: Ink): Ink {
  let target = distance(link, text) > 40 ? text : feedback;
  if (distance(link, target) < 30) target = link.red + link.green + link.blue > 480 ? BLACK : WHITE;
  return readInk(mixInk(link, target, PEAK));
}
