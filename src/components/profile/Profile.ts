import { lazyPage } from '../shell/lazy-page';

export const Profile = lazyPage(async () => (await import('./ProfileScreen')).ProfileScreen);
