import { beforeEach, expect, it, vi } from 'vitest';
import { createNativeEdgeGesture, type EdgeGestureOptions } from './edge-gesture';

const commit = vi.fn<() => void>();
let owner: string | null;

const gesture = (options: Partial<EdgeGestureOptions> = {}) =>
  createNativeEdgeGesture({
    owner: () => owner,
    side: 'both',
    width: () => 390,
    completion: 'release',
    horizontalRatio: 1.5,
    commit,
    ...options,
  });
const play = (swipe: ReturnType<typeof gesture>, ...points: readonly (readonly [number, number])[]) => {
  for (const [pageX, pageY] of points) swipe.observe({ pageX, pageY });
  swipe.end();
};

beforeEach(() => {
  owner = 'page';
  commit.mockReset();
});

it.each([
  ['from the left edge', [5, 300], [90, 310], 1],
  ['from the right edge', [385, 300], [300, 310], 1],
  ['that is too short', [5, 300], [40, 300], 0],
  ['that is too steep', [5, 300], [90, 360], 0],
  ['that begins inside', [60, 300], [200, 300], 0],
  ['towards its own edge', [385, 300], [390, 300], 0],
] as const)('takes a swipe %s', (_name, from, to, times) => {
  play(gesture(), from, to);
  expect(commit).toHaveBeenCalledTimes(times);
});

it('keeps to its side, and acts once at once when asked to', () => {
  play(gesture({ side: 'right' }), [5, 300], [200, 300]);
  expect(commit).not.toHaveBeenCalled();
  const early = gesture({ completion: 'move' });
  early.observe({ pageX: 5, pageY: 300 });
  early.observe({ pageX: 70, pageY: 300 });
  expect(commit).toHaveBeenCalledTimes(1);
  play(early, [200, 300]);
  expect(commit).toHaveBeenCalledTimes(1);
});

it('forgets a swipe whose page has gone, even when the page comes back', () => {
  const swipe = gesture();
  swipe.observe({ pageX: 5, pageY: 300 });
  owner = null;
  swipe.checkOwner();
  owner = 'page';
  play(swipe, [200, 300]);
  expect(commit).not.toHaveBeenCalled();
  play(swipe, [5, 300], [200, 300]);
  expect(commit).toHaveBeenCalledTimes(1);
});
