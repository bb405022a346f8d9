import { expect, it } from 'vitest';
import { readAppLinkContract } from '../../../shared/app-links/app-link-contract';
import { openCore } from '../../../tests/core';
import type { ExtItem } from '../control-plane/clients/model/mini-app-records';
import { createAppLinks } from './app-links';

const interactions = [
  { action: 'add', description: 'Writes a line', params: { type: 'object', properties: {} }, examples: ['orvo-app://tea/add'] },
];
const tea = {
  id: 'tea',
  name: '茶',
  hasMobileUi: true,
  version: '1',
  mobilePackageVersion: '',
  mobileContentHash: 'x',
  appLinks: readAppLinkContract({ id: 'tea', sysapp: { interactions } }),
} as unknown as ExtItem;

/** `answer`: what the computer says of an app. */
function open(answer: (id: string) => ExtItem | null | Promise<never>) {
  const told: string[] = [];
  const { core, clock } = openCore();
  const read = (question: (calls: { readonly getExt: typeof answer }) => unknown) => Promise.resolve(question({ getExt: answer }));
  const later = { openApps: { mailCame: (id: string) => told.push(id) } };
  const apps = { showAppMenu: ({ id }: { readonly id: string }) => Promise.resolve(void told.push(`menu of ${id}`)) };
  const packages = { find: () => Promise.resolve(null) };
  const links = createAppLinks(core, { apps, computer: { read }, packages, later } as never);
  const pool = core.deps.appViews.getState;
  return { ...links, clock, told, pool };
}

it('opens the app, and keeps what the link asks for until its page has taken it, once, or a minute is over', async () => {
  const { openMobileAppLink, pendingMobileAppLinks, claimMobileAppLink, clock, told, pool } = open((id) => (id === 'tea' ? tea : null));
  expect(await openMobileAppLink('orvo-app://tea/other')).toMatchObject({ status: 'open_requested', fallback: 'undeclared_action' });
  const added = await openMobileAppLink('orvo-app://tea/add?text=hi');
  expect([added, pool().activeId, pool().names, told]).toEqual([
    { ok: true, status: 'queued', deliveryId: expect.any(String) as unknown },
    'tea',
    { tea: '茶' },
    ['tea', 'tea'],
  ]);
  const [link] = pendingMobileAppLinks('tea');
  expect(link).toMatchObject({ action: 'add', params: { text: 'hi' }, packageVersion: '1', packageHash: 'x' });
  const id = link?.id ?? '';
  expect([
    claimMobileAppLink('coffee', id),
    claimMobileAppLink('tea', id),
    claimMobileAppLink('tea', id),
    pendingMobileAppLinks('tea'),
  ]).toEqual([false, true, false, []]);

  await openMobileAppLink('orvo-app://tea/add');
  await clock.advance(59_999);
  expect(pendingMobileAppLinks('tea')).toHaveLength(1);
  await clock.advance(1);
  expect(pendingMobileAppLinks('tea')).toEqual([]);
  expect(await openMobileAppLink('orvo-app://coffee')).toEqual({ ok: false, code: 'app_not_installed' });
  expect(told.at(-1)).toBe('menu of coffee');
});

it('says why a link leads nowhere', async () => {
  const { openMobileAppLink } = open((id) => (id === 'tea' ? { ...tea, hasMobileUi: false } : Promise.reject(new Error('no road'))));
  await expect(openMobileAppLink('https://tea')).rejects.toThrow('应用链接格式不正确');
  await expect(openMobileAppLink('orvo-app://tea')).rejects.toThrow('此应用暂未提供移动界面');
  await expect(openMobileAppLink('orvo-app://coffee')).rejects.toThrow('no road');
});

it('opens nothing for an account or computer that has left meanwhile', async () => {
  const { openMobileAppLink, pendingMobileAppLinks, pool } = open(() => {
    pool().bindOwner('another');
    return tea;
  });
  pool().bindOwner('first');
  expect(await openMobileAppLink('orvo-app://tea/add')).toEqual({ ok: false, code: 'context_changed' });
  expect([pool().activeId, pendingMobileAppLinks('tea')]).toEqual([null, []]);
});
