import { lazyPage } from '../shell/lazy-page';

export const Apps = lazyPage(async () => (await import('./screens')).AppsScreen);
export const Store = lazyPage(async () => (await import('./screens')).StoreScreen);
