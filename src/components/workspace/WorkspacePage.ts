import { lazyPage } from '../shell/lazy-page';

export const WorkspacePage = lazyPage(async () => (await import('./WorkspaceScreen')).WorkspaceScreen);
