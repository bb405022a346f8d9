import { lazyPage } from '../shell/lazy-page';

export const ConversationPage = lazyPage(async () => (await import('../shell/later-pages')).ConversationScreen);
