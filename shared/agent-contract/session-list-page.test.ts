/*
 * Gives the decoder a page object, bare arrays and malformed replies, and compares the whole
 * result or the error it throws.
 */
import { expect, it } from 'vitest';
import { decodeSessionListPage } from './session-list-page';

it('reads a page of sessions in both of its forms', () => {
  const old = { id: 'a', title: '', directory: '/a', time: { created: 1, updated: 2 } };
  const model = { providerId: 'p', modelId: 'm' };
  const modern = {
    id: 'b',
    title: 'B',
    workspace: '/b',
    createdAt: 1,
    updatedAt: 2,
    status: 'idle',
    messageCount: 0,
    model,
    thinkingLevel: 'off',
  };
  expect(decodeSessionListPage({ sessions: [old, modern], total: 2, nextCursor: '' })).toEqual({
    sessions: [old, modern],
    total: 2,
    nextCursor: '',
  });
  // The strict comparison also fails on a nextCursor key that holds undefined, so the key itself
  // has to be absent.
  expect(decodeSessionListPage([])).toStrictEqual({ sessions: [] });
  const wrong = [null, {}, { sessions: [], nextCursor: null }, [{ ...old, id: '' }], [{ ...modern, thinkingLevel: 'ultra' }]];
  for (const reply of wrong) expect(() => decodeSessionListPage(reply)).toThrow('session_list_shape');
});
