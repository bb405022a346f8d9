import { lazyPage } from '../shell/lazy-page';

export const InvitePage = lazyPage(async () => (await import('./InviteClaimScreen')).InviteClaimScreen);
