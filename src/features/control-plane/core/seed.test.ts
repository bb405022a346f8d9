import { expect, it } from 'vitest';
import { copyInitialData } from './seed';
import type { RuntimeData } from './state';

const seed = (data: object) => copyInitialData(data as Partial<RuntimeData>);

it('copies plain data, and nothing that two generations could share', () => {
  const shared = ['/one'];
  const given = {
    pinnedSessionIds: new Set(['s1']),
    workspaceRecents: shared,
    workspaceMeta: JSON.parse('{"__proto__":{"folded":true}}') as object,
    error: null,
  };
  const copied = seed(given);
  expect(copied).toEqual(given);
  expect([copied.pinnedSessionIds === given.pinnedSessionIds, copied.workspaceRecents === shared]).toEqual([false, false]);
  expect(seed({ workspaceRecents: shared, conversations: [shared, shared] })).toBeDefined();
});

it('refuses anything else', () => {
  const loop: Record<string, unknown> = {};
  loop['itself'] = [loop];
  const wrong: readonly (readonly [object, string])[] = [
    [{ hydrate: () => undefined }, 'initial_state_unknown_field:hydrate'],
    [{ notice: { text: () => '' } }, 'initial_state_requires_data'],
    [{ notice: { [Symbol('text')]: '' } }, 'initial_state_requires_data'],
    [{ workspaceMeta: loop }, 'initial_state_requires_acyclic_data'],
    [{ workspaceMeta: new Map() }, 'initial_state_requires_plain_data'],
    [
      {
        workspaceMeta: {
          get folded() {
            return true;
          },
        },
      },
      'initial_state_accessors_forbidden',
    ],
  ];
  for (const [data, code] of wrong) expect(() => seed(data)).toThrow(code);
});
