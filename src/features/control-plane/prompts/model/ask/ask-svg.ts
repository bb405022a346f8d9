// Decides whether a drawing may be shown. It is read tag by tag, and whatever is not known to be harmless refuses it: there is no
// script, no style, no reference to anything outside the drawing and no way to hide one.

const LENGTH = 32_768;
const NAMESPACE = 'http://www.w3.org/2000/svg';

const ELEMENTS: ReadonlySet<string> = new Set(
  'svg g path rect circle ellipse line polyline polygon text tspan title desc defs linearGradient radialGradient stop clipPath mask'.split(
    ' ',
  ),
);

const ATTRIBUTES: ReadonlySet<string> = new Set(
  (
    'xmlns viewBox width height x y x1 y1 x2 y2 cx cy r rx ry d points fill stroke stroke-width stroke-linecap stroke-linejoin ' +
    'stroke-dasharray stroke-dashoffset fill-rule clip-rule opacity fill-opacity stroke-opacity transform id font-size font-family ' +
    'font-weight text-anchor dominant-baseline dx dy rotate gradientUnits gradientTransform offset stop-color stop-opacity clip-path ' +
    'mask preserveAspectRatio aria-label role'
  ).split(' '),
);

// oxlint-disable-next-line no-control-regex -- these characters are what is refused
const CONTROL = /[\u0000-\u0008\u000b\u000c\u000e-\u001f]/;
/** The name is taken whole: a long one would otherwise be tried at every length. */
export const SVG_TAG = /<(\/?)([a-z][a-z0-9]*)(?![a-z0-9])([^<>]*)>/gi;
export const SVG_ATTRIBUTE = /\s+([a-z][a-z0-9-]*)\s*=\s*(?:"([^"]*)"|'([^']*)')/giy;
const OWN_REFERENCE = /^url\(#[A-Za-z_][A-Za-z0-9_.-]*\)$/;

function isSafeValue(name: string, value: string): boolean {
  if (name === 'xmlns') return value === NAMESPACE;
  if (/[&\\:]|\/\//.test(value)) return false;
  return !/url\s*\(/i.test(value) || OWN_REFERENCE.test(value);
}

function hasSafeAttributes(text: string): boolean {
  const seen = new Set<string>();
  let end = 0;
  for (const [whole, name = '', quoted, apostrophed] of text.matchAll(SVG_ATTRIBUTE)) {
    if (!ATTRIBUTES.has(name) || seen.has(name) || !isSafeValue(name, quoted ?? apostrophed ?? '')) return false;
    seen.add(name);
    end += whole.length;
  }
  return text.slice(end).trim() === '';
}

export function safeAskSvg(markup: unknown): boolean {
  if (typeof markup !== 'string' || markup.length > LENGTH || CONTROL.test(markup) || !markup.trimStart().startsWith('<svg')) return false;
  const open: string[] = [];
  let rootSeen = false;
  let end = 0;
  for (const { 0: tag, 1: slash, 2: name = '', 3: rest = '', index } of markup.matchAll(SVG_TAG)) {
    const between = markup.slice(end, index);
    if (/[<>]/.test(between) || (open.length === 0 && between.trim() !== '') || !ELEMENTS.has(name)) return false;
    end = index + tag.length;
    if (slash === '/') {
      if (rest !== '' || open.pop() !== name) return false;
      continue;
    }
    if (open.length === 0) {
      if (rootSeen || name !== 'svg') return false;
      rootSeen = true;
    }
    const closesItself = rest.endsWith('/');
    if (!hasSafeAttributes(closesItself ? rest.slice(0, -1) : rest)) return false;
    if (!closesItself) open.push(name);
  }
  return rootSeen && open.length === 0 && markup.slice(end).trim() === '';
}

const HEAD = /<[?!][^<>]*>/g;
/** From where a name begins: a long one would otherwise be tried from each of its letters. */
const ANY_ATTRIBUTE = /(?<![^\s=/"'<>])([^\s=/"'<>]+)\s*=\s*(?:"([^"]*)"|'([^']*)')/g;

/** `style` says in one attribute what others say one by one. */
const single = (name: string, value: string): readonly (readonly [string, string])[] =>
  name === 'style'
    ? value.split(';').map((rule) => [rule.replace(/:.*/s, '').trim(), rule.replace(/^[^:]*:/, '').trim()])
    : [[name, value]];

function safeAttributes(text: string): string {
  const given = [...text.matchAll(ANY_ATTRIBUTE)].flatMap(([, name = '', quoted, apostrophed]) =>
    single(name, quoted ?? apostrophed ?? ''),
  );
  const safe = new Map(given.filter(([name, value]) => ATTRIBUTES.has(name) && !value.includes('"') && isSafeValue(name, value)));
  return [...safe].map(([name, value]) => ` ${name}="${value}"`).join('');
}

/** A drawing without what is not known to be harmless, as drawing programs add it. What is left may still be refused. */
export function harmlessPart(markup: string): string {
  if (markup.length > LENGTH) return '';
  const parts: string[] = [];
  /** Within an element that is left out. */
  let depth = 0;
  let end = 0;
  const [first = '', ...others] = markup.split('<!--');
  const text = [first, ...others.map((part) => part.split('-->').slice(1).join(''))].join('').replace(HEAD, '').trim();
  for (const { 0: tag, 1: slash, 2: name = '', 3: rest = '', index } of text.matchAll(SVG_TAG)) {
    const closesItself = rest.endsWith('/');
    if (depth === 0) parts.push(text.slice(end, index));
    end = index + tag.length;
    if (depth > 0) depth += slash === '/' ? -1 : Number(!closesItself);
    else if (slash === '/') parts.push(`</${name}>`);
    else if (ELEMENTS.has(name) && !rest.startsWith(':')) parts.push(`<${name}${safeAttributes(rest)}${closesItself ? '/' : ''}>`);
    else depth = Number(!closesItself);
  }
  return parts.join('');
}

/** Without these a drawing would be another one, or nothing. */
const NEEDED = /<(?:use|image|style|foreignObject)[\s/>]/i;

/** As `harmlessPart`, and empty where that would no longer be the drawing. */
export const harmlessDrawing = (markup: string): string => (NEEDED.test(markup) ? '' : harmlessPart(markup));
