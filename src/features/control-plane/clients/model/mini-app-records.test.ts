import { expect, it } from 'vitest';
import { mapExtList, mapMarketItems } from './mini-app-records';

it('reads installed apps, and refuses a list with an unknown stage', () => {
  const manifest = {
    name: '账本',
    version: '1.2.0',
    ui: {
      mobile: { pages: [{ id: 'home' }, { id: 'entry', title: '条目', kind: 'detail' }, { title: 'none' }], capabilities: ['asr', 1] },
    },
    sysapp: { interactions: [{ action: 'open' }] },
  };
  const item = {
    id: ' ledger ',
    manifest,
    stage: 'beta',
    hasMobileUi: true,
    mobileRelayCommands: ['list', 'list all', 'a b c', '-x'],
    visibility: 'team',
  };
  const [app, ...others] = mapExtList({ items: [item, { name: 'no id' }, 'text'] });
  expect(others).toEqual([]);
  expect(app).toStrictEqual({
    id: 'ledger',
    installationState: 'installed',
    stage: 'beta',
    appLinks: { version: 1, appId: 'ledger', actions: [], legacyInteractions: [], errors: ['open: description is required'] },
    name: '账本',
    version: '1.2.0',
    description: '',
    status: '',
    hasMobileUi: true,
    mobilePackageVersion: '',
    mobileContentHash: null,
    mobilePages: [
      { id: 'home', title: 'home' },
      { id: 'entry', title: '条目', kind: 'detail' },
    ],
    mobileRelayCommands: ['list', 'list all'],
    mobileCapabilities: ['asr'],
  });
  expect(() => mapExtList([{ ...item, stage: 'alpha' }])).toThrow('应用安装 stage 无效，请刷新电脑应用状态');
  expect(mapMarketItems([{ id: 'a', download_count: 7, tags: ['x', 1] }, { id: ' ' }, null])).toMatchObject([
    { id: 'a', name: 'a', visibility: 'public', downloads: 7, tags: ['x'], localVersion: null },
  ]);
});
