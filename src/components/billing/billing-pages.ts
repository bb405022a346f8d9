import { lazyPage } from '../shell/lazy-page';

export const Statement = lazyPage(async () => (await import('./StatementScreen')).StatementScreen);
export const Recharge = lazyPage(async () => (await import('./RechargeScreen')).RechargeScreen);
