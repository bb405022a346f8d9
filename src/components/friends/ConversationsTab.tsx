import { shellTexts } from '../shell/texts';
import { ScreenState } from '../ui/ScreenState';

export const ConversationsTab = () => <ScreenState kind="empty" title={shellTexts.later} />;
