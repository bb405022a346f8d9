// The development server answers /settings.js as every host of the app does; `npm start` hands it the sandbox's addresses.
const { getDefaultConfig } = require('expo/metro-config');

const config = getDefaultConfig(__dirname);
const settings = process.env.ORVO_SETTINGS;
if (settings !== undefined)
  config.server.enhanceMiddleware = (metro) => (request, response, next) => {
    if (request.url !== '/settings.js') return metro(request, response, next);
    response.setHeader('content-type', 'text/javascript');
    response.end(settings);
  };
module.exports = config;
