import { beforeEach, expect, it, vi } from 'vitest';
import { createPage } from '../../../tests/screens/page';
import { SampleCore } from '../../../tests/screens/sample-core';
import { createSampleStore } from '../../../tests/screens/sample-store';
import type { ChatStatusNotice } from './chat-status-registry';
import { ChatStatusProvider } from './ChatStatusProvider';
import { StatusModal } from './StatusModal';
import { useChatStatusHost } from './use-chat-status-host';
import { useChatStatusNotice, type ChatStatusPublisher } from './use-chat-status-notice';

const page = createPage();

let store: ReturnType<typeof createSampleStore>;
const drawn = vi.fn<() => void>();
const publishers: ChatStatusPublisher[] = [];

function Surface({ text }: { readonly text: string | null }) {
  // A fresh object on every drawing, as surfaces write it.
  const notice: ChatStatusNotice | null =
    text === null ? null : { kind: 'progress', text, actions: [{ label: 'stop', onPress: () => undefined }] };
  const publisher = useChatStatusNotice(notice, { surface: 'page', active: true });
  drawn();
  publishers.push(publisher);
  return null;
}

function Host({ modal }: { readonly modal: boolean }) {
  const { item } = useChatStatusHost(modal, true, modal ? 1 : 0);
  return <p className={modal ? 'modal' : 'root'}>{item?.notice.text}</p>;
}

const show = (text: string | null, route = '/', modal = false) => {
  page.show(
    <SampleCore store={store}>
      <ChatStatusProvider route={route}>
        <Surface text={text} />
        <Host modal={false} />
        {modal && <Host modal />}
      </ChatStatusProvider>
    </SampleCore>,
  );
  return page.all('p');
};

beforeEach(() => {
  store = createSampleStore({ accountUser: null });
  drawn.mockReset();
  publishers.length = 0;
});

it('shows what a surface says, in the modal while one is open, without drawing in circles', () => {
  expect([show('loading'), show('loading', '/', true), show('loading'), show(null)]).toEqual([
    ['loading'],
    ['', 'loading'],
    ['loading'],
    [''],
  ]);
  expect(drawn.mock.calls.length).toBeLessThanOrEqual(8);
});

it('drops what was published for another page or account, and lets the surface speak again', async () => {
  show(null);
  const [old] = publishers.slice(-1);
  show(null, '/profile');
  await page.after(() => {
    expect(old?.publish({ kind: 'error', text: 'too late' })).toBe(false);
  });
  expect(show(null, '/profile')).toEqual(['']);

  await page.after(() => {
    publishers.at(-1)?.publish({ kind: 'error', text: 'of A' });
  });
  expect(page.text()).toBe('of A');
  const before = publishers.at(-1);
  for (const id of ['b', 'a']) {
    await page.after(() => {
      store.setState({ accountUser: { id, name: '', email: '' } });
    });
  }
  expect(page.text()).toBe('');
  expect(before?.isCurrent()).toBe(false);
  expect(publishers.at(-1)?.isCurrent()).toBe(true);
  expect(show('here again', '/profile')).toEqual(['here again']);
});

it('closes a modal when another page comes in front, unless it lies above all pages', () => {
  const close = vi.fn<() => void>();
  const leaveApp = vi.fn<() => void>();
  const open = (route: string) => {
    page.show(
      <SampleCore store={store}>
        <ChatStatusProvider route={route}>
          <StatusModal onRequestClose={close} />
          <StatusModal aboveAllPages onRequestClose={leaveApp} />
        </ChatStatusProvider>
      </SampleCore>,
    );
  };
  open('/');
  open('/');
  expect(close).not.toHaveBeenCalled();
  open('/profile');
  expect(close).toHaveBeenCalledOnce();
  expect(leaveApp).not.toHaveBeenCalled();
});
