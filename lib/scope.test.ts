import { expect, it } from 'vitest';
import { createScope } from './scope';

it('releases newest first, runs every step and gathers the failures', () => {
  const scope = createScope();
  const steps: string[] = [];
  scope.own(() => steps.push('first'));
  scope.own(() => {
    throw new Error('broken');
  });
  const early = scope.own(() => steps.push('early'));
  early();
  early();
  const release = scope.detach();
  scope.own(() => steps.push('after the end'));
  expect(release).toThrow(expect.objectContaining({ message: 'scope_release_failed', errors: [new Error('broken')] }));
  expect(steps).toEqual(['early', 'after the end', 'first']);
  expect(scope.size).toBe(0);
});
