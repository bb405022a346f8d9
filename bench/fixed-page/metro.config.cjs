// Builds the app with fixed data in the place of its core.
const { join } = require('node:path');
const config = require('../../metro.config.cjs');

const { resolveRequest } = config.resolver;
config.resolver.resolveRequest = (context, name, platform) =>
  name.endsWith('/try-to-start')
    ? { type: 'sourceFile', filePath: join(__dirname, 'fixed-core.ts') }
    : resolveRequest(context, name, platform);
module.exports = config;
