import { expect, it } from 'vitest';
import { isHomeAddress } from './is-home-address';

it('tells an address in a network of the user’s from one on the internet', () => {
  const home = ['10.0.0.2', '172.16.0.1', '172.31.9.9', '192.168.1.5', '169.254.7.7', '100.64.0.1', '127.0.0.1', '[::1]', '[fd12:3456::1]'];
  const near = [...home, '[fe80::1]', 'pc-studio.local', 'studio', 'localhost'].map((host) => `http://${host}:4096`);
  expect(near.filter((address) => !isHomeAddress(address))).toEqual([]);
  const far = ['8.8.8.8', '172.32.0.1', '192.169.1.1', '100.128.0.1', '11.0.0.1', '[2001:db8::1]', '[fc::1]', '[::ffff:8.8.8.8]'];
  const named = [...far, 'example.com', '10.0.0.2.example.com', 'local.example.com', '3221226219'].map((host) => `http://${host}:4096`);
  expect([...named, '', 'no address'].filter(isHomeAddress)).toEqual([]);
});
