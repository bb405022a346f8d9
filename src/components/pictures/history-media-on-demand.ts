import { createContext } from 'react';

/** On while a session is only looked up: nothing of it is fetched before a tap. */
export const HistoryMediaOnDemand = createContext(false);
