/*
 * Folds lists of favourite operations into a state and checks the order of ids, the refusals and
 * the limit on entries. The helpers wrap bare operations as commands and reduce them over an empty
 * state, so each case starts afresh. Malformed commands go straight to the parser, which the fold
 * also runs on each command it takes.
 */
import { expect, it } from 'vitest';
import { applyFavoriteCommand, emptyFavorites, favoriteIds, parseFavoriteCommand } from './fold';

const at = (sequence: number, operation: unknown, clientId = 'desk') => ({ clientId, sequence, operation });
const set = (id: string, favorite = true) => ({ kind: 'set', id, favorite });
/**
 * Sequences rise from 1 with the position in the list, all under one client. Without rising
 * numbers the second operation would count as folded already and change nothing.
 */
const fold = (...operations: readonly object[]) =>
  operations.map((one, index) => at(index + 1, one)).reduce(applyFavoriteCommand, emptyFavorites());

// The last row rests on JavaScript listing integer-like keys before others: `b` is imported first,
// yet `Object.keys` yields `2048` and then `b`.
it.each([
  ['a removed app is not imported again', [set('a', false), { kind: 'import', ids: ['a', 'b'] }], ['b']],
  [
    'moves before another one',
    [
      { kind: 'import', ids: ['a', 'b', 'c'] },
      { kind: 'move', id: 'c', before: 'a' },
    ],
    ['c', 'a', 'b'],
  ],
  [
    'moves to the end',
    [
      { kind: 'import', ids: ['a', 'b'] },
      { kind: 'move', id: 'a', before: null },
    ],
    ['b', 'a'],
  ],
  ['moves nothing that is no favourite', [set('a'), { kind: 'move', id: 'x', before: 'a' }], ['a']],
  ['ids like those of every object', [set('constructor'), set('toString')], ['constructor', 'toString']],
  ['numbers stand first where nothing orders them', [{ kind: 'import', ids: ['b', '2048'] }], ['2048', 'b']],
])('folds: %s', (_, operations, order) => {
  expect(favoriteIds(fold(...operations))).toEqual(order);
});

it('folds a command once, whoever sends it how often', () => {
  const state = fold(set('a'), set('b'));
  // `desk` has reached 2, so its command 2 is dropped although the operation differs, and `toBe`
  // asks for the identical object.
  expect(applyFavoriteCommand(state, at(2, set('b', false)))).toBe(state);
  expect(applyFavoriteCommand(state, at(1, set('b', false), 'phone'))).toMatchObject({ order: ['a'], clients: { desk: 2, phone: 1 } });
});

// Rows follow the order of the parser's checks. 2 ** 53 is one above the largest safe integer, and
// 1001 ids are one above what an import may hold.
it.each([
  ['收藏操作格式错误', null],
  ['收藏操作序号无效', at(0, set('a'))],
  ['收藏操作序号无效', at(2 ** 53, set('a'))],
  ['收藏操作序号无效', at(1, set('a'), '')],
  ['缺少收藏操作', at(1, undefined)],
  ['不支持的收藏操作', at(1, { kind: 'import', ids: Array.from({ length: 1001 }, () => 'a') })],
  ['不支持的收藏操作', at(1, { kind: 'category', value: '' })],
  ['不支持的收藏操作', at(1, { kind: 'constructor' })],
])('refuses: %s', (message, command) => {
  expect(() => parseFavoriteCommand(command)).toThrow(message);
});

it('has room for so many and no more', () => {
  const ids = Array.from({ length: 10_000 }, (_, index) => `app${index}`);
  // Ten imports of 1000 ids fill the 10,000 entries exactly, so the `set` after them brings entry
  // 10,001.
  const full = Array.from({ length: 10 }, (_, page) => ({ kind: 'import', ids: ids.slice(page * 1000, page * 1000 + 1000) }));
  expect(() => fold(...full, set('one-more'))).toThrow('收藏存储已达上限');
});
