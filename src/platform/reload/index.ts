import { reloadAppAsync } from 'expo';

/** Starts the app anew, with nothing left of the running one but what is saved. */
export const reloadApp = (): void => void reloadAppAsync();

/** As `reloadApp`, at home. */
export const startOver = reloadApp;
