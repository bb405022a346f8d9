import { useLasting } from './use-lasting';

/** Nobody can have read it sooner. */
const UNREAD_MS = 400;

/** Whether a press on what has just come in front of the page was meant for what lay there before. `id` names it; false while there is nothing. */
export const useIsEarly = (id: string | false): boolean => !useLasting(id, UNREAD_MS, false);
