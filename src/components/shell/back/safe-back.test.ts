import { expect, it, vi } from 'vitest';
import { createSafeBack, liveBackOwner, type BackNavigation } from './safe-back';

const page = (key: string, params?: object) => ({ key, params });

function stack(...pages: ReturnType<typeof page>[]) {
  let state = { index: pages.length - 1, routes: pages };
  const goBack = vi.fn<() => void>();
  const navigation: BackNavigation = {
    isFocused: () => true,
    getState: () => state,
    getRootState: () => state,
    canGoBack: () => state.routes.length > 1,
    goBack,
  };
  return {
    navigation,
    goBack,
    leave() {
      state = { index: state.index - 1, routes: state.routes.slice(0, -1) };
    },
  };
}

it('leaves one page, however many ask and how quickly', () => {
  let now = 0;
  const { navigation, goBack, leave } = stack(page('home'), page('chat'), page('billing'));
  const replaceHome = vi.fn<() => void>();
  const action = (isCurrent = () => true) =>
    createSafeBack({ getNavigation: () => navigation, isCurrent, goBeyondLoad: () => false, replaceHome, now: () => now });
  const [button, gesture] = [action(), action()];
  action(() => false)();
  button();
  button();
  gesture();
  expect(goBack).toHaveBeenCalledTimes(1);
  now = 100_000;
  gesture();
  expect(goBack).toHaveBeenCalledTimes(1);
  leave();
  button();
  gesture();
  expect(goBack).toHaveBeenCalledTimes(2);
  leave();
  now += 200;
  action()();
  expect(replaceHome).not.toHaveBeenCalled();
  now += 200;
  action()();
  expect(goBack).toHaveBeenCalledTimes(2);
  expect(replaceHome).toHaveBeenCalledTimes(1);
});

it('tells pages apart by their place and parameters, and knows nothing of a damaged tree', () => {
  const owner = (state: ReturnType<BackNavigation['getState']>) => liveBackOwner({ getState: () => state, getRootState: () => undefined });
  const tabs = { index: 1, routes: [page('home'), page('profile')] };
  expect(owner({ routes: [{ key: 'tabs', state: tabs }] })).toBe('[["tabs",null],["profile",null]]');
  expect(owner({ routes: [page('chat', { id: 'a' })] })).not.toBe(owner({ routes: [page('chat', { id: 'b' })] }));
  const endless: { routes: object[] } = { routes: [] };
  endless.routes.push({ key: 'loop', state: endless });
  expect([owner(undefined), owner({ routes: [{}] }), owner(endless as typeof tabs)]).toEqual([null, null, null]);
});
