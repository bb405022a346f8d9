import { browserDatabases, createBrowserTextStore } from '../text-store/indexed-db.web';
import { createSecureStore } from './create-secure-store';

export const secureStore = createSecureStore(createBrowserTextStore(browserDatabases, 'secure-store'));
