import { deepEqual, equal } from 'node:assert/strict';
import { createWorkspaceBrowser } from '../../src/components/workspace/workspace-browser';
import { connectedPhone } from '../whole-phone';
import type { Scenario } from './scenario';

const CODE = '/Users/xiaohe/code';

export const scenario: Scenario = {
  about: 'the workspace page: the computer’s directories, late answers, a new folder, and the choice of it',
  async run({ say }) {
    const { phone, world } = await connectedPhone();
    const browser = createWorkspaceBrowser(phone.state);
    const shown = () => browser.current();
    const names = () => shown().listing?.dirs.map(({ name }) => name);
    await phone.finish(browser.refresh());
    equal(shown().listing?.path, phone.state().currentWorkspacePath);

    browser.openBrowser();
    world.faults.add({ path: encodeURIComponent(`${CODE}/tea-map`), times: 1, delayMs: 3000 });
    const slow = browser.loadDirectory(`${CODE}/tea-map`);
    await phone.finish(browser.loadDirectory(CODE));
    deepEqual([(await phone.finish(slow))?.status, shown().listing?.path, shown().loading], ['fulfilled', CODE, false]);
    say(`${CODE}: ${names()?.join(', ')}; the late answer to an earlier question is not shown`);

    world.faults.add({ path: '/workspace/mkdir', times: 1, answer: { status: 409 } });
    browser.editFolderName(' festival ');
    await phone.finish(browser.createFolder());
    deepEqual([shown().folderName, shown().creating, shown().error === null], [' festival ', false, false]);
    await phone.finish(browser.createFolder());
    deepEqual([shown().folderName, shown().notice, names()?.includes('festival')], [null, '已创建 festival', true]);
    say('a refused folder leaves its name in the form, for another try; once made it is listed');

    const heal = world.faults.add({ method: 'POST', path: '/agent/workspace', answer: { status: 500 } });
    await phone.finish(browser.loadDirectory(`${CODE}/festival`));
    void browser.loadDirectory(`${CODE}/festival`);
    await phone.finish(browser.confirmBrowser());
    heal();
    const { browsing, loading, switching, error } = shown();
    deepEqual([browsing, loading, switching, error === null], [true, false, false, false]);
    await phone.finish(browser.confirmBrowser());
    deepEqual([shown().browsing, phone.state().currentWorkspacePath, shown().error], [false, `${CODE}/festival`, null]);
    say('after a choice that failed everything can be pressed again; the next one counts');

    const late = browser.loadDirectory(CODE);
    browser.end();
    await phone.finish(late);
    equal(shown().listing?.path, `${CODE}/festival`);
    phone.host.dispose();
  },
};
