import { expect, it } from 'vitest';
import { readReviews, readSource } from './market-answers';
import { flattenDiscover } from './store-card';

it('takes no refusal for an empty answer', () => {
  for (const read of [readReviews, readSource]) {
    expect(() => read({ ok: false, error: '应用已下架' })).toThrow('应用已下架');
    expect(() => read({ ok: false })).toThrow('market_refused');
  }
  expect(() => flattenDiscover({ ok: false, featured: [], fresh: [], monthly: [] })).toThrow('market_unavailable');
  expect([readReviews({}), readSource({})]).toEqual([[], { kind: 'directory', path: '', items: [], hasMore: false }]);
});
