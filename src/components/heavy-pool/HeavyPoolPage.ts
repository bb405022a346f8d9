import { lazyPage } from '../shell/lazy-page';

export const HeavyPoolPage = lazyPage(async () => (await import('./HeavyPoolScreen')).HeavyPoolScreen);
