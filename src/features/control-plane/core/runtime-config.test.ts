import { expect, it } from 'vitest';
import { normalizeBaseUrl } from './base-url';
import { getPcHostLabel, getWorkspaceLabel } from './config-labels';
import { createRuntimeConfigDefaults, createRuntimeConfigNormalizer, normalizeRuntimeEnvironment } from './runtime-config';

const app = {
  environment: '',
  accountBaseUrl: 'https://account.test/',
  serverBaseUrl: 'https://server.test',
  orvoPcBaseUrl: '',
  orvoWorkspacePath: '/home',
  developmentHost: '192.0.2.1:8081',
};

it.each([
  ['  ', ''],
  ['PC.Local:80/path?q#h', 'http://pc.local'],
  ['HTTPS://user:secret@Server.test:8443/', 'https://server.test:8443'],
  ['http://[::1]:3000', 'http://[::1]:3000'],
])('reads the address %j as %j', (text, origin) => {
  expect(normalizeBaseUrl(text)).toBe(origin);
});

it('fills the gaps of a saved configuration, and never takes the local address from it', () => {
  const normalize = createRuntimeConfigNormalizer(createRuntimeConfigDefaults(app));
  const saved = {
    environment: ' PROD ',
    accountBaseUrl: '',
    serverBaseUrl: ' other.test/x ',
    deviceId: ' pc1 ',
    pcBaseUrl: '',
    workspacePath: ' ',
    lanBaseUrl: 'http://lan',
  };
  expect(normalize(saved)).toStrictEqual({
    environment: 'production',
    accountBaseUrl: 'https://account.test',
    serverBaseUrl: 'http://other.test',
    deviceId: 'pc1',
    pcBaseUrl: '',
    workspacePath: '/home',
  });
  expect(() => normalize({ ...saved, serverBaseUrl: 'http://' })).toThrow('Invalid URL');
});

it('looks for the account service beside the development server, and only then', () => {
  expect(createRuntimeConfigDefaults({ ...app, environment: 'staging' }).accountBaseUrl).toBe('http://192.0.2.1:18080');
  expect(createRuntimeConfigDefaults({ ...app, environment: 'dev', developmentHost: '' }).accountBaseUrl).toBe('');
  expect([null, 'Test', 'production '].map(normalizeRuntimeEnvironment)).toEqual(['dev', 'test', 'production']);
});

it('names computers and workspaces for people', () => {
  expect(['', 'http://', 'http://pc.local:99/x'].map(getPcHostLabel)).toEqual(['本地 PC', '本地 PC', 'pc.local']);
  expect(['', '/', 'C:\\work\\app\\', '/a//b/ '].map(getWorkspaceLabel)).toEqual(['工作区', '工作区', 'app', 'b']);
});
