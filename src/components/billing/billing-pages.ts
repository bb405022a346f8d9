import { lazyPage } from '../shell/lazy-page';

export const Statement = lazyPage(async () => (await import('./screens')).BillingScreen);
export const Recharge = lazyPage(async () => (await import('./screens')).RechargeScreen);
