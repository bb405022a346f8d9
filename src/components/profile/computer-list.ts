import { createListeners } from '../../../lib/listeners';

/** Asks for the list of computers on the page that shows the current one. */
export const computerList = createListeners<undefined>();
