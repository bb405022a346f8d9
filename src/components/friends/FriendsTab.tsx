import { shellTexts } from '../shell/texts';
import { ScreenState } from '../ui/ScreenState';

export const FriendsTab = () => <ScreenState kind="empty" title={shellTexts.later} />;
