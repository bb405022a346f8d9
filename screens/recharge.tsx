import { RechargeScreen } from '../src/components/billing/RechargeScreen';

export default RechargeScreen;
