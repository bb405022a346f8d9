import { expect, it } from 'vitest';
import { shownDefaults } from './shown-defaults';

const [swift, large] = ['swift', 'large'].map((modelId) => ({ providerId: 'p', modelId })) as [never, never];
const ready = { status: 'ready', selection: large, label: 'Large', thinkingLevel: 'high' } as const;
const after = { ...ready };
const own = { selection: swift, thinkingLevel: 'low' };

it.each([
  ['nothing is known of the computer', undefined, null, false, [swift, 'low']],
  ['the computer cannot say', { status: 'error' }, null, false, [swift, 'low']],
  ['the phone has chosen something else once', ready, null, false, [large, 'high']],
  ['the computer has none', { status: 'unset', selection: null, thinkingLevel: null }, null, false, [null, null]],
  ['a choice is on its way', after, { selection: swift, before: ready }, true, [swift, 'high']],
  ['the computer has taken it and not told of it', ready, { selection: swift, before: ready }, false, [swift, 'high']],
  ['the computer has told of something since', after, { selection: swift, before: ready }, false, [large, 'high']],
])('says with what the computer starts when %s', (_, told, chosen, isSaving, [selection, thinkingLevel]) => {
  expect(shownDefaults(told as never, own, chosen as never, isSaving)).toEqual({ selection, thinkingLevel });
});
