import { askInDialog } from '../../platform/dialog';
import { inviteTexts as texts } from '../friends/texts';
import { mobileFriendText } from '../friends/words';

/** Any website can open an invitation, and whoever sent it is the one who accepts: the user is asked before they hear of it. */
export const askAboutInvite = () =>
  askInDialog({
    ...texts.question,
    buttons: [
      { text: mobileFriendText('claim'), style: 'primary' },
      { text: texts.no, style: 'cancel' },
    ],
  });
