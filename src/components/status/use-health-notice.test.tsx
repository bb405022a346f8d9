import { expect, it, vi } from 'vitest';
import { createPage } from '../../../tests/screens/page';
import { CONNECTION_COPY } from '../../features/control-plane/core/copy/copy';
import type { HealthFacts } from './health-notice';
import { useHealthNotice, type HealthNoticeOptions } from './use-health-notice';

const page = createPage();

const healthy: HealthFacts = {
  hydrated: true,
  signedIn: true,
  hasDevice: true,
  selection: 'selected',
  selectionMessage: null,
  hasSelection: true,
  connection: 'connected',
  fence: 'none',
  sync: 'ready',
  live: true,
  exhausted: false,
  appRpcCapable: true,
  networkless: false,
  error: null,
};
const broken = { live: false, connection: 'error', sync: 'idle' } as const;

const noteTrouble = vi.fn<() => void>();
const retry = vi.fn<HealthNoticeOptions['retry']>();

function Notice({ facts, options }: { readonly facts: HealthFacts; readonly options: HealthNoticeOptions }) {
  const notice = useHealthNotice(facts, options);
  return (
    <button aria-label="retry" onClick={() => void notice?.actions?.[0]?.onPress()}>
      {notice?.text}
    </button>
  );
}

const show = (facts: Partial<HealthFacts>, options: Partial<HealthNoticeOptions> = {}) => {
  const all = {
    scope: 'a',
    copy: () => CONNECTION_COPY.zh,
    foreground: true,
    appInFront: false,
    retry,
    chooseDevice: vi.fn<() => void>(),
    noteTrouble,
    ...options,
  };
  page.show(<Notice facts={{ ...healthy, ...facts }} options={all} />);
  return page.text();
};
const after = async (ms: number) => {
  await page.after(ms);
  return page.text();
};

it('keeps silent about trouble that passes within five seconds', async () => {
  expect([show(broken), await after(4000), show({}), await after(6000)]).toEqual(['', '', '', '']);
});

it('names lasting trouble, and lets it fade while the link is not quite ready', async () => {
  show(broken);
  expect([await after(4999), await after(1)]).toEqual(['', '电脑暂未连接']);
  expect([show({ sync: 'idle' }), await after(1419), await after(1)]).toEqual(['电脑暂未连接', '电脑暂未连接', '']);
  show(broken);
  await after(5000);
  expect([show({}), show({ sync: 'idle' })]).toEqual(['', '']);
  expect(noteTrouble).toHaveBeenCalledTimes(2);
});

it('counts anew after a while in the background and for another computer', async () => {
  show(broken);
  await after(3000);
  show(broken, { foreground: false });
  await after(3000);
  expect([show(broken), await after(4999), await after(1)]).toEqual(['', '', '电脑暂未连接']);
  expect([show(broken, { scope: 'b' }), await after(4999), await after(1)]).toEqual(['', '', '电脑暂未连接']);
});

it('asks at once when recovery has given up, until the link has been ready for a moment', async () => {
  const asking = '内容可看，点此重新连接';
  expect(show({ ...broken, exhausted: true, hydrated: false })).toBe(asking);
  expect(show(broken)).toBe(asking);
  await page.press('retry');
  expect(retry).toHaveBeenCalledWith(true, expect.any(Function));
  expect([show({}), await after(1199), await after(1)]).toEqual([asking, asking, '']);
});

it.each<[string, Partial<HealthFacts>]>([
  ['正在恢复电脑选择…', { hasDevice: false, selection: 'loading' }],
  ['正在连接已选电脑…', { hasDevice: false }],
  ['电脑选择暂时无法读取', { hasDevice: false, hasSelection: false, selection: 'error' }],
  ['请选择一台电脑', { hasDevice: false, hasSelection: false, selection: 'required' }],
  ['同步未完成', { sync: 'failed' }],
])('says %s without delay', (text, facts) => {
  expect(show(facts)).toBe(text);
});
