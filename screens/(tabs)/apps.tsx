export { Apps as default } from '../../src/components/market/market-pages';
