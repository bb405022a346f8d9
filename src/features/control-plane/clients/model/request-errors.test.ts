import { expect, it } from 'vitest';
import { isAuthorizationError } from './request-errors';

it('tells a refused authorisation from other failures', () => {
  const errors = [{ status: 500, code: 'invalid_grant' }, { code: 'token_expired' }, { status: 404 }, null];
  expect(errors.map(isAuthorizationError)).toEqual([true, true, false, false]);
});
