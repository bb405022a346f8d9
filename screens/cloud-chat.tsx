import { lazyPage } from '../src/components/shell/lazy-page';

export default lazyPage(async () => (await import('../src/components/shell/later-pages')).CloudChatScreen);
