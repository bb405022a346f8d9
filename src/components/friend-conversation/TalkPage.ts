import { lazyPage } from '../shell/lazy-page';

export const TalkPage = lazyPage(async () => (await import('../shell/later-pages')).CardConversationScreen);
