// The page in which the phone draws: a text of its own, without an address, that may load nothing.

/** `drawn`: markup that is there already, so that nothing has to be drawn. */
type Content = { readonly drawn: string } | { readonly engine: string; readonly source: string };

interface PageOptions {
  readonly sheet?: string;
  readonly color: string;
  readonly size: number;
  readonly padding: string;
  /** On a line of its own it stands in the middle. */
  readonly margin: '0' | '0 auto';
  readonly ground: string;
}

/** Within a script: nothing in it can end that. */
const jsPayload = (text: string) => JSON.stringify(text).replaceAll('<', '\\u003c');

/** Tells its height once it has drawn, and again when its letters have come. What is too wide becomes smaller. */
const tell = `
const root = document.getElementById('root');
const size = parseFloat(getComputedStyle(root).fontSize);
const post = (text) => ReactNativeWebView.postMessage(text);
const tell = () => {
  root.style.fontSize = size + 'px';
  const fit = innerWidth / root.scrollWidth;
  if (fit < 1) root.style.fontSize = size * Math.max(fit, 0.4) + 'px';
  post(String(root.getBoundingClientRect().height || 1));
};
const told = () => { tell(); requestAnimationFrame(tell); setTimeout(tell, 300); if (document.fonts) document.fonts.ready.then(tell); };`;

/** The picture goes to the app, too: the next page needs no engine. */
const draw = (source: string) => `
const { default: engine = mermaid } = mermaid;
engine.initialize({ startOnLoad: false, securityLevel: 'strict', suppressErrorRendering: true, theme: 'dark', darkMode: true });
engine.render('g', ${jsPayload(source)}).then(({ svg }) => { root.innerHTML = svg; post(svg); }).catch(() => undefined).then(told);`;

/** What older web views lack. */
const substitutes = `
const give = (place, name, value) => name in place || Object.defineProperty(place, name, { value });
give(Object, 'hasOwn', (thing, name) => Object.prototype.hasOwnProperty.call(thing, name));
for (const { prototype } of [Array, String]) give(prototype, 'at', function (place) { return this[place < 0 ? this.length + place : place]; });
give(String.prototype, 'replaceAll', function (what, by) { return typeof what === 'string' ? this.split(what).join(by) : this.replace(what, by); });
give(globalThis, 'structuredClone', (thing) => JSON.parse(JSON.stringify(thing)));`;

export function drawingPage(content: Content, { sheet = '', color, size, padding, margin, ground }: PageOptions): string {
  const script = (text: string) => `<script>${text}</script>`;
  const isDrawn = 'drawn' in content;
  return [
    '<!doctype html><meta charset="utf-8"><meta name="viewport" content="width=device-width,initial-scale=1">',
    `<meta http-equiv="Content-Security-Policy" content="default-src 'none'; script-src 'unsafe-inline'; style-src 'unsafe-inline'; img-src data:; font-src data:">`,
    `<style>${sheet}html,body{margin:0;background:transparent;overflow:hidden}`,
    `#root{box-sizing:border-box;width:fit-content;max-width:100%;margin:${margin};padding:${padding};color:${color};font-size:${size}px;background:${ground};border-radius:10px}`,
    '#root>svg{display:block;max-width:100%}#root:empty{display:none}</style>',
    `<div id="root">${isDrawn ? content.drawn : ''}</div>`,
    isDrawn ? '' : script(substitutes) + script(content.engine),
    script(isDrawn ? `${tell}told();` : tell + draw(content.source)),
  ].join('');
}
