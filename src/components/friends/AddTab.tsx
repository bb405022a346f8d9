import { shellTexts } from '../shell/texts';
import { ScreenState } from '../ui/ScreenState';

export const AddTab = () => <ScreenState kind="empty" title={shellTexts.later} />;
