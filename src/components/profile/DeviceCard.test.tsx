import { expect, it, vi } from 'vitest';
import { tellUser } from '../../../lib/coded-error';
import { createPage } from '../../../tests/screens/page';
import { SampleCore } from '../../../tests/screens/sample-core';
import { connectedTo, createSampleStore } from '../../../tests/screens/sample-store';
import type { RuntimeData } from '../../features/control-plane/core/state';
import { ChatStatusProvider } from '../status/ChatStatusProvider';
import { DeviceCard } from './DeviceCard';
import { deviceTexts as texts } from './texts';

const page = createPage();
const mac = '书房的 Mac mini，在线';

/** A phone whose every choice waits until the test settles it. */
function open(change: Partial<RuntimeData> = {}, selectionRequired = true) {
  const store = createSampleStore(change);
  const answers: { readonly resolve: () => void; readonly reject: (error: Error) => void }[] = [];
  const connectToDevice = vi.fn<(id: string) => Promise<void>>(() => new Promise((resolve, reject) => answers.push({ resolve, reject })));
  store.setState({ connectToDevice });
  page.show(
    <SampleCore store={store}>
      <ChatStatusProvider route="/">
        <DeviceCard selectionRequired={selectionRequired} websiteUrl="https://orvo.example" onFailureHistory={() => undefined} />
      </ChatStatusProvider>
    </SampleCore>,
  );
  return {
    store,
    connectToDevice,
    settle: (act: (answer: (typeof answers)[number]) => void) => page.after(() => answers.splice(0).forEach(act)),
  };
}

it('takes one choice at a time and believes it only when the computer answers', async () => {
  const { store, connectToDevice, settle } = open();
  await page.press(mac);
  await page.press('公司台式机，运行中');
  await page.press('旧笔记本，离线 · 最后在线 2天前');
  expect(connectToDevice.mock.calls).toEqual([['mac']]);
  expect(page.text()).toContain(texts.connecting);

  await settle(({ resolve }) => {
    resolve();
  });
  expect(page.text()).toContain(texts.failed);
  await page.press(mac);
  await settle(({ reject }) => {
    reject(tellUser('这台电脑当前离线'));
  });
  expect(page.text()).toContain('这台电脑当前离线');
  await page.press(mac);
  expect(page.text()).not.toContain('这台电脑当前离线');
  await settle(({ resolve }) => {
    store.setState(connectedTo('mac'));
    resolve();
  });
  expect(page.text()).toContain(texts.inStep);
});

it('is done with a choice that succeeds only after its first attempt', async () => {
  const { store, settle } = open(connectedTo('pc'), false);
  await page.press(texts.switch);
  await page.press(mac);
  await settle(({ resolve }) => {
    store.setState({ ...connectedTo('mac'), connectionState: 'error', error: '连接恢复失败，正在重试' });
    resolve();
  });
  expect(page.text()).toContain('连接恢复失败');
  await page.after(() => {
    store.setState(connectedTo('mac'));
  });
  expect(page.text()).not.toMatch(/连接恢复失败|公司台式机/);
});

it('drops what a choice comes to when somebody else has signed in meanwhile', async () => {
  const { store, settle } = open(connectedTo('pc'), false);
  await page.press(texts.switch);
  await page.press(mac);
  expect(page.text()).toContain(texts.connecting);
  await page.after(() => {
    store.setState({ accountUser: { id: 'other', name: '', email: '' } });
  });
  expect(page.text()).not.toContain(texts.connecting);
  await settle(({ reject }) => {
    reject(new Error('too late'));
  });
  await page.press(texts.switch);
  expect(page.text()).not.toContain('too late');
});

it('claims to be in step only while the line is live, and connects again when its computer is chosen once more', async () => {
  const { store, connectToDevice } = open(connectedTo('mac'), false);
  await page.press(texts.switch);
  expect(page.text()).toContain(texts.inStep);
  await page.press(`书房的 Mac mini，${texts.inStep}`);
  expect(connectToDevice).not.toHaveBeenCalled();
  await page.after(() => {
    store.setState({ realtimeHealth: 'offline' });
  });
  expect(page.text()).not.toContain(texts.inStep);
  await page.press(texts.switch);
  await page.press(mac);
  expect(connectToDevice).toHaveBeenCalledWith('mac');
});
