// What draws formulas and diagrams, made out of two packages: files beside the app for the browser, texts within it for the phone.
// They are made anew when a package has another version.
const { transformSync } = require('esbuild');
const fs = require('node:fs');
const { dirname, join } = require('node:path');

const root = dirname(__dirname);
const versionOf = (name) => JSON.parse(fs.readFileSync(join(root, 'node_modules', name, 'package.json'), 'utf8')).version;

/** The web views of phones that never get a newer one. */
const OLD_PHONES = 'chrome80';

/**
 * A diagram may give its lines a look of their own. With a million dashes on one of them, each with round ends, nobody would see
 * anything for minutes: dashes are no finer than a point, and their ends are plain.
 */
const CALM = `
{
  const { default: engine = mermaid } = mermaid;
  const { render } = engine;
  const calm = (svg) =>
    svg
      .replace(/stroke-linecap/g, 'data-ends')
      .replace(/(stroke-dasharray\\s*[:=]\\s*"?)([^;"}]*)/g, (all, name, dashes) =>
        /^[\\s,\\d.px]*$/.test(dashes) && (dashes.match(/[\\d.]+/g) || []).every((one) => one >= 1 || one == 0) ? all : name + 'none');
  engine.render = async (...given) => {
    const made = await render.apply(engine, given);
    return { ...made, svg: calm(made.svg) };
  };
}
`;

/** Draws beside the page and answers each diagram with its number. The first word says that it is there. */
const WORKER = `
const { default: engine = mermaid } = mermaid;
engine.initialize({ startOnLoad: false, securityLevel: 'strict', suppressErrorRendering: true, theme: 'dark', darkMode: true });
onmessage = async ({ data: { id, source } }) => {
  try {
    const { svg, width, height } = await engine.render('g', source);
    postMessage({ id, svg, width, height });
  } catch {
    postMessage({ id });
  }
};
postMessage({ id: 0 });
`;

/** Whole or not at all: another build may read it just now. */
function write(path, text) {
  fs.writeFileSync(`${path}.${process.pid}`, text);
  fs.renameSync(`${path}.${process.pid}`, path);
}

module.exports = function makeDrawingEngines() {
  const forBrowser = join(root, 'public/~drawing');
  const forPhone = join(root, 'assets/rich-render');
  const made = join(forPhone, 'made-of.txt');
  const parts = `katex ${versionOf('katex')}, mermaid ${versionOf('mermaid')}, ${fs.statSync(__filename).mtimeMs}`;
  if (fs.existsSync(made) && fs.readFileSync(made, 'utf8') === parts) return;

  const katex = join(root, 'node_modules/katex/dist');
  const own = fs.readFileSync(join(katex, 'katex.min.css'), 'utf8');
  // Whoever shows a formula sets the space around it.
  const sheet = `${own.replace(/,url\([^)]+\) format\("(?:woff|truetype)"\)/g, '')}.katex-display{margin:0}`;
  const diagrams = fs.readFileSync(join(root, 'node_modules/mermaid/dist/mermaid.min.js'), 'utf8') + CALM;

  fs.mkdirSync(forBrowser, { recursive: true });
  fs.mkdirSync(forPhone, { recursive: true });
  write(join(forBrowser, 'katex.css'), sheet);
  fs.cpSync(join(katex, 'fonts'), join(forBrowser, 'fonts'), { recursive: true, filter: (path) => !/\.(?:woff|ttf)$/.test(path) });
  write(join(forBrowser, 'diagrams.js'), `${diagrams}\n${WORKER}`);

  const font = (_, name) => `url(data:font/woff2;base64,${fs.readFileSync(join(katex, 'fonts', name), 'base64')})`;
  write(join(forPhone, 'katex-css.txt'), sheet.replace(/url\(fonts\/([^)]+)\)/g, font));
  write(join(forPhone, 'mermaid-engine.txt'), transformSync(diagrams, { target: OLD_PHONES, minify: true }).code);
  write(made, parts);
};
