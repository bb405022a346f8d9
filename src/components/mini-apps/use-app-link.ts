import { isAbort } from '../../../lib/coded-error';
import { failureText } from '../../features/control-plane/core/failure-text';
import { showDialog } from '../../platform/dialog';
import { useApp } from '../shell/app-core';
import { usePress } from '../shell/use-press';
import { appTexts } from './texts';

/** Opens what a link to a mini app names. Its computer may take some seconds to say that it has the app. */
export function useAppLink(id: string, href: string) {
  const showAppMenu = useApp((state) => state.showAppMenu);
  const showMenu = () => void showAppMenu({ id, href });
  const openAppLink = useApp((state) => state.openAppLink);
  const { busy, press } = usePress<'open'>();
  const refuse = (message: string) => {
    showDialog({ title: appTexts.notPossible, message });
  };
  return {
    showMenu,
    isOpening: busy !== null,
    open() {
      void press('open', () => openAppLink(href), {
        done(opened) {
          // There it can be installed.
          if (!opened.ok && opened.code === 'app_not_installed') showMenu();
        },
        failed(error) {
          if (!isAbort(error)) refuse(failureText(error, appTexts.notReached));
        },
      });
    },
  };
}
