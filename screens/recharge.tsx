export { Recharge as default } from '../src/components/billing/billing-pages';
