import { shellTexts } from '../shell/texts';
import { ScreenState } from '../ui/ScreenState';

export const DevicesTab = () => <ScreenState kind="empty" title={shellTexts.later} />;
