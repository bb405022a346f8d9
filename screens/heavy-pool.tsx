import { lazyPage } from '../src/components/shell/lazy-page';

export default lazyPage(async () => (await import('../src/components/heavy-pool/HeavyPoolScreen')).HeavyPoolScreen);
