import { StoreScreen } from '../../src/components/market/StoreScreen';

export default StoreScreen;
