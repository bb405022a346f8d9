import { isAbort } from '../../../lib/coded-error';
import { failureText } from '../../features/control-plane/core/failure-text';
import { showDialog } from '../../platform/dialog';
import { usePress } from '../page-work/use-press';
import { useOrvoStore } from '../shell/app-core';
import { appTexts } from './texts';

/**
 * Opens what a link to a mini app names; of an app that the computer lacks the menu. The computer may take some seconds to say which.
 */
export function useAppLink(id: string, href: string) {
  const showAppMenu = useOrvoStore((state) => state.showAppMenu);
  const showMenu = () => void showAppMenu({ id, href });
  const openMobileAppLink = useOrvoStore((state) => state.openMobileAppLink);
  const { busy, press } = usePress<'open'>();
  return {
    showMenu,
    isOpening: busy !== null,
    open() {
      void press('open', () => openMobileAppLink(href), {
        failed(error) {
          if (!isAbort(error)) showDialog({ title: appTexts.notPossible, message: failureText(error, appTexts.notReached) });
        },
      });
    },
  };
}
