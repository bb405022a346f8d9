export { Statement as default } from '../src/components/billing/billing-pages';
