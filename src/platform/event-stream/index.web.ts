import { http } from '../http';
import { createEventStreams } from './create-event-streams';

export const eventStreams = createEventStreams(http);
