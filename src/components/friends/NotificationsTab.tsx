import { shellTexts } from '../shell/texts';
import { ScreenState } from '../ui/ScreenState';

export const NotificationsTab = () => <ScreenState kind="empty" title={shellTexts.later} />;
