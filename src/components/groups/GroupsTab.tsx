import { shellTexts } from '../shell/texts';
import { ScreenState } from '../ui/ScreenState';

export const GroupsTab = () => <ScreenState kind="empty" title={shellTexts.later} />;
