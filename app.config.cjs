// What a build decides, from its environment: the app reads it through src/platform/app-config. The rest stands in app.json.
const { version } = require('./package.json');

const settings = {
  environment: 'ORVO_ENVIRONMENT',
  accountBaseUrl: 'ORVO_ACCOUNT_BASE_URL',
  serverBaseUrl: 'ORVO_SERVER_BASE_URL',
  marketBaseUrl: 'ORVO_MARKET_BASE_URL',
  buildStamp: 'ORVO_BUILD_STAMP',
  orvoPcBaseUrl: 'ORVO_PC_BASE_URL',
  orvoWorkspacePath: 'ORVO_WORKSPACE_PATH',
  paymentSupportUrl: 'ORVO_PAYMENT_SUPPORT_URL',
  websiteUrl: 'ORVO_WEBSITE_URL',
  linkControl: 'ORVO_LINK_CONTROL',
  linkUrl: 'ORVO_LINK_URL',
};

/** Passwords travel to these: a release that would send them in the clear is not built. */
const secret = { accountBaseUrl: 'https://', serverBaseUrl: 'https://', marketBaseUrl: 'https://', linkUrl: 'wss://' };

module.exports = ({ config }) => {
  const extra = Object.fromEntries(Object.entries(settings).map(([name, variable]) => [name, process.env[variable] ?? '']));
  if (!['dev', 'development', 'test'].includes(extra.environment))
    for (const [name, scheme] of Object.entries(secret))
      if (extra[name] !== '' && !extra[name].startsWith(scheme)) throw new Error(`${settings[name]} must begin with ${scheme}`);
  return { ...config, version, extra };
};
