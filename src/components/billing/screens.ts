// Both speak of credits in the same words, so the browser gets them together.
export { RechargeScreen } from './RechargeScreen';
export { BillingScreen } from './BillingScreen';
