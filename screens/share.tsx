import { ShareScreen } from '../src/components/share/ShareScreen';

export default ShareScreen;
