import { lazyPage } from '../shell/lazy-page';

export const MessagesPage = lazyPage(async () => (await import('../shell/later-pages')).MessagesScreen);
