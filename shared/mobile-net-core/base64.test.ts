/*
 * Runs each entry of the shared contract as its own test.
 */
import { expect, it } from 'vitest';
import { base64Contract } from '../../tests/contracts/base64';

it.each(Object.entries(base64Contract))('%s', async (_promise, keep) => {
  await expect(keep()).resolves.toBeUndefined();
});
