import { lazyPage } from '../src/components/shell/lazy-page';

export default lazyPage(async () => (await import('../src/components/session-archive/ArchiveScreen')).ArchiveScreen);
