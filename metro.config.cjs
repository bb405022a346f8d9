// The development server answers /settings.js as every host of the app does; `npm start` says where the sandbox's are.
const { get } = require('node:http');
const { getDefaultConfig } = require('expo/metro-config');

const config = getDefaultConfig(__dirname);
// A module runs when it is first needed: a third of them never do before the first screen.
config.transformer.getTransformOptions = () => Promise.resolve({ transform: { inlineRequires: true } });
const place = process.env.ORVO_SETTINGS;
if (place !== undefined)
  config.server.enhanceMiddleware = (metro) => (request, response, next) => {
    if (request.url !== '/settings.js') return metro(request, response, next);
    get(place, (reply) => {
      response.writeHead(reply.statusCode, reply.headers);
      reply.pipe(response);
    }).once('error', next);
  };
module.exports = config;
