const { join } = require('node:path');
const { getDefaultConfig } = require('expo/metro-config');
const makeDrawingEngines = require('./scripts/drawing-engines.cjs');
const splitPageScripts = require('./scripts/page-scripts.cjs');

makeDrawingEngines();
// An export that never changes needs no getter: some 150 KB less before the first screen. Files do not import each other in circles.
process.env.EXPO_UNSTABLE_LIVE_BINDINGS = 'false';
const config = getDefaultConfig(__dirname);
config.resolver.assetExts.push('txt');
// A module runs when it is first needed: a third of them never do before the first screen.
config.transformer.getTransformOptions = () => Promise.resolve({ transform: { inlineRequires: true } });
// A build's settings are part of what is bundled: a bundle kept from a build with others does not count.
config.cacheVersion = JSON.stringify(Object.entries(process.env).filter(([name]) => /^(ORVO|EXPO_PUBLIC)_/.test(name)));
// Libraries bring along what this app never shows: a megabyte of symbols, and for the browser, where every kilobyte is fetched before the
// first screen, colours of other bars, a list of all pages, and controls that nobody asks for by name.
const unusedInBrowser = [
  /^color$/,
  /\/views\/Sitemap$/,
  /^\.\/components\/Animated(Flat|Section)List$/,
  /^\.\/exports\/(Button|CheckBox|FlatList|Picker|ProgressBar|SectionList|Switch|Touchable\w*|VirtualizedList)$/,
];
const isUnused = (name, platform) => name === 'expo-symbols' || (platform === 'web' && unusedInBrowser.some((one) => one.test(name)));
const { resolveRequest } = config.resolver;
config.resolver.resolveRequest = (context, name, platform) =>
  isUnused(name, platform) ? { type: 'empty' } : (resolveRequest ?? context.resolveRequest)(context, name, platform);
const early = ['components/shell/saved-theme.ts', 'features/control-plane/runtime/started-core.web.ts'];
splitPageScripts(
  config,
  early.map((path) => join(__dirname, 'src', path)),
);
module.exports = config;
