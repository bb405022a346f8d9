import { AppsScreen } from '../../src/components/market/AppsScreen';

export default AppsScreen;
