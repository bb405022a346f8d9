import { expect, it } from 'vitest';
import { createMemorySecureStore } from '../../../platform/secure-store/memory';
import { secureStoreKey, wrapSecureValue } from './secure-store-key';
import { SecureStoreRaw } from './secure-store-raw';

const open = (texts: Record<string, string> = {}) => {
  const values = new Map(Object.entries(texts));
  return { values, keys: new SecureStoreRaw(createMemorySecureStore(values)) };
};

it('takes any text as a key and keeps plain keys as they are', async () => {
  const { values, keys } = open();
  await keys.write('orvo.mobile.last-alive', '7');
  await keys.write('a:b', 'wrapped');
  await keys.write('名😀', '"quoted"');
  expect([...values].slice(0, 2)).toEqual([
    ['orvo.mobile.last-alive', '7'],
    ['orvo.mobile.secure-key-v1.0061003a0062', 'orvo.mobile.secure-value-v1:["a:b","wrapped"]'],
  ]);
  expect(await Promise.all([keys.read('a:b'), keys.read('名😀'), keys.read('a:c')])).toEqual(['wrapped', '"quoted"', null]);
  await keys.delete('a:b');
  expect(await keys.read('a:b')).toBeNull();
  expect(() => secureStoreKey('')).toThrow('storage_key_empty');
});

it('never loses a bare text that lies where another key belongs', async () => {
  const place = secureStoreKey('a:b');

  // The text under the literal name is adopted into its own place on the first read.
  const adopted = open({ [place]: 'literal' });
  expect(await adopted.keys.read(place)).toBe('literal');
  expect([...adopted.values]).toEqual([[secureStoreKey(place), wrapSecureValue(place, 'literal')]]);

  for (const change of ['write', 'delete'] as const) {
    const { keys } = open({ [place]: 'literal' });
    await (change === 'write' ? keys.write('a:b', 'mine') : keys.delete('a:b'));
    expect([await keys.read('a:b'), await keys.read(place)]).toEqual([change === 'write' ? 'mine' : null, 'literal']);
  }
});
