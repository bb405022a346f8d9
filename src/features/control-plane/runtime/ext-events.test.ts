import { expect, it } from 'vitest';
import { createExtEvents } from './ext-events';
import type { ExtFanIn } from './ext-events';

it('tells everybody once, in order, and holds an event back for those who listened when it came', () => {
  const heard: string[] = [];
  let ended = false;
  const events = createExtEvents({ shell: ({ type }) => heard.push(`shell ${type}`), disposed: () => ended });
  const first = ({ type, version }: ExtFanIn) => {
    heard.push(`first ${type} ${version}`);
    throw new Error('a listener’s fault is its own');
  };
  const leave = events.subscribe(first);
  events.subscribe(({ type }) => heard.push(`second ${type}`));
  events.subscribe(first);

  const held: { fanIn?: ExtFanIn } = {};
  events.publish('ext.data.changed', {}, held);
  events.publish('ext.ui.focus', {});
  expect(heard).toEqual(['shell ext.ui.focus', 'first ext.ui.focus 2', 'second ext.ui.focus']);
  expect([held.fanIn?.version, events.captureListeners().map(([, id]) => id)]).toEqual([1, ['ext-listener-1', 'ext-listener-2']]);

  leave();
  events.clear();
  ended = true;
  expect(events.captureListeners()).toEqual([]);
  expect(() => events.subscribe(first)).toThrow('runtime_disposed');
});
