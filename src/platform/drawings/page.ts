// The page in which the phone draws: a text of its own, without an address, that may load nothing.

/** `drawn`: markup that is there already, so that nothing has to be drawn. */
type Content = { readonly drawn: string } | { readonly engine: string; readonly source: string };

interface PageOptions {
  readonly sheet?: string;
  readonly color: string;
  readonly size: number;
  readonly padding: string;
  readonly ground: string;
}

/** Within a script: nothing in it can end that. */
const asText = (text: string) => JSON.stringify(text).replaceAll('<', '\\u003c');

/** Tells its height once it has drawn, and again when its letters have come. What is too wide becomes smaller. */
const tell = `
const root = document.getElementById('root');
const post = (text) => ReactNativeWebView.postMessage(text);
const tell = () => {
  const fit = innerWidth / root.scrollWidth;
  if (fit < 1) root.style.fontSize = parseFloat(getComputedStyle(root).fontSize) * Math.max(fit, 0.6) + 'px';
  post(String(root.getBoundingClientRect().height || 1));
};
const told = () => { tell(); requestAnimationFrame(tell); setTimeout(tell, 300); if (document.fonts) document.fonts.ready.then(tell); };`;

/** The picture goes to the app, too: the next page needs no engine. */
const draw = (source: string) => `
const { default: engine = mermaid } = mermaid;
engine.initialize({ startOnLoad: false, securityLevel: 'strict', suppressErrorRendering: true, theme: 'dark', darkMode: true });
engine.render('g', ${asText(source)}).then(({ svg }) => { root.innerHTML = svg; post(svg); }).catch(() => undefined).then(told);`;

/** What older web views lack. */
const substitutes = `
Object.hasOwn ||= (thing, name) => Object.prototype.hasOwnProperty.call(thing, name);
for (const kind of [Array, String]) kind.prototype.at ||= function (place) { return this[place < 0 ? this.length + place : place]; };
String.prototype.replaceAll ||= function (what, by) { return what instanceof RegExp ? this.replace(what, by) : this.split(what).join(by); };
globalThis.structuredClone ||= (thing) => JSON.parse(JSON.stringify(thing));`.replace(/(\S+) \|\|= /g, '$1 = $1 || ');

export function drawingPage(content: Content, { sheet = '', color, size, padding, ground }: PageOptions): string {
  const script = (text: string) => `<script>${text}</script>`;
  const isDrawn = 'drawn' in content;
  return [
    '<!doctype html><meta charset="utf-8"><meta name="viewport" content="width=device-width,initial-scale=1">',
    `<meta http-equiv="Content-Security-Policy" content="default-src 'none'; script-src 'unsafe-inline'; style-src 'unsafe-inline'; img-src data:; font-src data:">`,
    `<style>${sheet}html,body{margin:0;background:transparent;overflow:hidden}`,
    `#root{box-sizing:border-box;width:fit-content;max-width:100%;padding:${padding};color:${color};font-size:${size}px;background:${ground};border-radius:10px}`,
    '#root>svg{display:block;max-width:100%}</style>',
    `<div id="root">${isDrawn ? content.drawn : ''}</div>`,
    isDrawn ? '' : script(substitutes) + script(content.engine),
    script(isDrawn ? `${tell}told();` : tell + draw(content.source)),
  ].join('');
}
