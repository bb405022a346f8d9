export { Store as default } from '../../src/components/market/market-pages';
