import { expect, it, vi } from 'vitest';
import { createPage } from '../../../tests/screens/page';
import { SampleCore } from '../../../tests/screens/sample-core';
import { connectedTo, createSampleStore } from '../../../tests/screens/sample-store';
import { PowerSection } from './PowerSection';
import { sleepTexts as texts } from './texts';

const page = createPage();
const [normal, never] = texts.modes.map(({ label, hint }) => `${label}，${hint}`) as [string, string];

it('shows what was chosen last, whatever is read or refused meanwhile', async () => {
  const store = createSampleStore(connectedTo('mac'));
  const wait = (ms: number) => new Promise((resolve) => setTimeout(resolve, ms));
  let onComputer = 'default';
  const setPcPowerMode = vi.fn<(mode: string) => Promise<void>>(async (mode) => {
    await wait(1000);
    onComputer = mode;
  });
  const getPcPowerMode = async () => {
    const power = { mode: onComputer, supported: true };
    await wait(3000);
    return power;
  };
  store.setState({ getPcPowerMode, setPcPowerMode } as object);
  page.show(
    <SampleCore store={store}>
      <PowerSection />
    </SampleCore>,
  );
  const chosen = () => Array.from(document.querySelectorAll('[role=radio][aria-checked=true]'), (one) => one.getAttribute('aria-label'));
  await page.after(2500);
  await page.press(never);
  for (const ms of [0, 600, 5000]) {
    await page.after(ms);
    expect(chosen()).toEqual([never]);
  }
  await page.press(normal);
  await page.press(never);
  await page.after(5000);
  expect([...chosen(), onComputer]).toEqual([never, 'never_on_ac']);
  setPcPowerMode.mockRejectedValueOnce(new Error('no'));
  await page.press(normal);
  expect(chosen()).toEqual([never]);
  expect(page.text()).toContain(texts.notSet);
  for (const realtimeHealth of ['reconnecting', 'live'] as const)
    await page.after(() => {
      store.setState({ realtimeHealth });
    });
  await page.after(3000);
  expect(page.text()).not.toContain(texts.notSet);
});

it('says no more that it could not be read once the user has chosen', async () => {
  const store = createSampleStore(connectedTo('mac'));
  store.setState({ getPcPowerMode: () => Promise.reject(new Error('no')), setPcPowerMode: () => Promise.resolve() } as object);
  page.show(
    <SampleCore store={store}>
      <PowerSection />
    </SampleCore>,
  );
  await page.after(10);
  expect(page.text()).toContain(texts.notRead);
  await page.press(never);
  expect(page.text()).not.toContain(texts.notRead);
});

it('stays where it is while the computer is lost for a moment, and goes with it', async () => {
  const store = createSampleStore(connectedTo('mac'));
  page.show(
    <SampleCore store={store}>
      <PowerSection />
    </SampleCore>,
  );
  await page.after(() => {
    store.setState({ connectionState: 'connecting', accessToken: null });
  });
  await page.after(1500);
  expect(page.text()).toContain(texts.section);
  await page.after(1000);
  expect(page.text()).toBe('');
  await page.after(() => {
    store.setState(connectedTo('mac'));
  });
  expect(page.text()).toContain(texts.section);
});
