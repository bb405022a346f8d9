import { expect, it } from 'vitest';
import { eventStreamQuery } from './event-stream-query';

it('asks for the stream from where the phone stands', () => {
  expect(eventStreamQuery()).toBe('profile=mobile-slim');
  expect(eventStreamQuery({ boot: 'b 1', lastSeq: 77 }, { profile: 'mobile-sync-v1', activeSessionId: 's/1' })).toBe(
    'profile=mobile-sync-v1&lastSeq=77&boot=b%201&workspace=all&activeSessionId=s%2F1',
  );
});
