const { getDefaultConfig } = require('expo/metro-config');
const makeDrawingEngines = require('./scripts/drawing-engines.cjs');

makeDrawingEngines();
const config = getDefaultConfig(__dirname);
config.resolver.assetExts.push('txt');
// A module runs when it is first needed: a third of them never do before the first screen.
config.transformer.getTransformOptions = () => Promise.resolve({ transform: { inlineRequires: true } });
// A build's settings are part of what is bundled: a bundle kept from a build with others does not count.
config.cacheVersion = JSON.stringify(Object.entries(process.env).filter(([name]) => /^(ORVO|EXPO_PUBLIC)_/.test(name)));
// A megabyte of symbols for a bar that the app does not show.
const { resolveRequest } = config.resolver;
config.resolver.resolveRequest = (context, name, platform) =>
  name === 'expo-symbols' ? { type: 'empty' } : (resolveRequest ?? context.resolveRequest)(context, name, platform);
module.exports = config;
