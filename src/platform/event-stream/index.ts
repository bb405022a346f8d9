import { http } from '../http';
import { createEventStreams } from './create-event-streams';

// The system asks for compression by itself, and a peer that compresses may hold events back.
export const eventStreams = createEventStreams(http, { 'accept-encoding': 'identity' });
