// What the browser loads before the first screen: three scripts in the place of one. It compiles them side by side while they come in,
// and whole, instead of one function after another when each is first called. The first opens the storage and the second reads what is
// saved, while the third, with everything that draws, is still on its way.
const { createHash } = require('node:crypto');

/** The browser looks for it in a script's first line. */
const COMPILE_WHOLE = '//# allFunctionsCalledOnLoad';

/** The end of a module: its number, and which others it needs. */
const NUMBER_AND_NEEDS = /,(\d+),(\[[\d,]*\]|\{.*\})\);$/;

/** A script is a row of modules, and after them stands which of them run. */
function read(script) {
  const modules = new Map();
  const runs = [];
  for (const text of script.trimEnd().split(/\n(?=__[dr]\()/)) {
    const [, number, needs] = NUMBER_AND_NEEDS.exec(text) ?? [];
    if (text.startsWith('__r(')) runs.push(text);
    else if (number === undefined) throw new Error(`not a module: ${text.slice(0, 100)}`);
    else modules.set(Number(number), { text, needs: Object.values(JSON.parse(needs)) });
  }
  return { modules, runs };
}

/** Takes the module that `run` names out of `modules`, with all that it needs. */
function takeWhatRuns(run, modules) {
  const texts = [];
  const take = (number) => {
    const module = modules.get(number);
    if (module === undefined) return;
    modules.delete(number);
    texts.push(module.text);
    module.needs.forEach(take);
  };
  take(Number(/\d+/.exec(run)));
  return texts;
}

function halves(texts) {
  const size = texts.join('').length;
  let sum = 0;
  const middle = texts.findIndex((text) => (sum += text.length) > size / 2);
  return [texts.slice(0, middle), texts.slice(middle)];
}

/** `scripts`: in the order in which the page would load them. The last is the app itself. */
function inParts(scripts) {
  const app = scripts.at(-1);
  const { modules, runs } = read(app.source);
  const [storage, core, ...others] = runs;
  const before = scripts.slice(0, -1).map(({ source }) => source.trimEnd());
  const [first, second] = halves([...before, ...takeWhatRuns(storage, modules), ...takeWhatRuns(core, modules)]);
  const rest = Array.from(modules.values(), ({ text }) => text);
  let requires = [];
  return [
    [...first, storage],
    [...second, core],
    [...rest, ...others],
  ].map((texts) => {
    const source = `${[COMPILE_WHOLE, ...texts].join('\n')}\n`;
    const filename = app.filename.replace(/[\da-f]{32}/, createHash('md5').update(source).digest('hex'));
    const script = { ...app, filename, source, metadata: { ...app.metadata, requires } };
    requires = [filename];
    return script;
  });
}

/** `early`: the modules that the first and the second script run. */
module.exports = function splitPageScripts({ serializer }, early) {
  const { customSerializer, getModulesRunBeforeMainModule } = serializer;
  const runsInBrowser = (entry) => entry.endsWith('.web.ts');
  serializer.getModulesRunBeforeMainModule = (entry) => [...(runsInBrowser(entry) ? early : []), ...getModulesRunBeforeMainModule(entry)];
  serializer.customSerializer = async (entry, ...given) => {
    const bundle = await customSerializer(entry, ...given);
    if (!runsInBrowser(entry) || bundle.artifacts === undefined) return bundle;
    const { artifacts } = bundle;
    const isOfPage = ({ type, metadata }) => type === 'js' && !metadata.isAsync;
    // Each needs those before it.
    const scripts = artifacts.filter(isOfPage).toSorted((a, b) => a.metadata.requires.length - b.metadata.requires.length);
    const { modulePaths } = scripts.at(-1).metadata;
    for (const path of early) if (!modulePaths.includes(path)) throw new Error(`the page has no ${path}`);
    const later = artifacts.filter((artifact) => !isOfPage(artifact));
    // What they needed is within the scripts of the page.
    for (const { metadata } of later) metadata.requires = [];
    return { ...bundle, artifacts: [...inParts(scripts), ...later] };
  };
};
