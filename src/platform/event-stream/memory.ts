import { createMemoryHttp } from '../http/memory';
import { createEventStreams } from './create-event-streams';
import type { EventStreams } from './port';

/** Event streams answered by a function, as for HTTP. */
export function createMemoryEventStreams(answer: Parameters<typeof createMemoryHttp>[0]): EventStreams {
  return createEventStreams(createMemoryHttp(answer));
}
