// Talks with friends and with the assistants of computers, through the user's own computer.
import type { Core } from '../control-plane/runtime/core';
import type { Ask } from '../control-plane/runtime/services';

export function createLetters(_core: Core, _ask: Ask<'computer' | 'accountCalls' | 'friends'>) {
  return {};
}
