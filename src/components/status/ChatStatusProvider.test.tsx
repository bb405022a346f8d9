import { act } from 'react';
import { createRoot } from 'react-dom/client';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { createStore } from 'zustand';
import { createInitialData } from '../../features/control-plane/core/initial-data';
import type { RuntimeData } from '../../features/control-plane/core/state';
import type { ChatStatusNotice } from './chat-status-registry';
import { ChatStatusProvider } from './ChatStatusProvider';
import { useChatStatusHost } from './use-chat-status-host';
import { useChatStatusNotice, type ChatStatusPublisher } from './use-chat-status-notice';

const config = {
  environment: 'test',
  accountBaseUrl: 'http://a',
  serverBaseUrl: 'http://s',
  deviceId: 'pc',
  pcBaseUrl: '',
  workspacePath: '',
} as const;
const createPhone = () => createStore<RuntimeData>()(() => createInitialData(config, {} as RuntimeData['activeSessionExtras']));

let page: HTMLElement;
let root: ReturnType<typeof createRoot>;
let store: ReturnType<typeof createPhone>;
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
  act(() => {
    root.render(
      <ChatStatusProvider store={store} route={route}>
        <Surface text={text} />
        <Host modal={false} />
        {modal && <Host modal />}
      </ChatStatusProvider>,
    );
  });
  return Array.from(page.querySelectorAll('p'), (line) => line.textContent);
};

beforeEach(() => {
  vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true);
  store = createPhone();
  page = document.createElement('div');
  root = createRoot(page);
  drawn.mockReset();
  publishers.length = 0;
});
afterEach(() => {
  act(() => {
    root.unmount();
  });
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

it('drops what was published for another page or account, and lets the surface speak again', () => {
  show(null);
  const [old] = publishers.slice(-1);
  show(null, '/profile');
  act(() => {
    expect(old?.publish({ kind: 'error', text: 'too late' })).toBe(false);
  });
  expect(show(null, '/profile')).toEqual(['']);

  act(() => {
    publishers.at(-1)?.publish({ kind: 'error', text: 'of A' });
  });
  expect(page.textContent).toBe('of A');
  const before = publishers.at(-1);
  for (const id of ['b', 'a']) {
    act(() => {
      store.setState({ accountUser: { id, name: '', email: '' } });
    });
  }
  expect(page.textContent).toBe('');
  expect(before?.isCurrent()).toBe(false);
  expect(publishers.at(-1)?.isCurrent()).toBe(true);
  expect(show('here again', '/profile')).toEqual(['here again']);
});
