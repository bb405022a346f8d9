import { isAbort } from '../../../lib/coded-error';
import { failureText } from '../../features/control-plane/core/failure-text';
import { showDialog } from '../../platform/dialog';
import { useApp } from '../shell/app-core';
import { usePress } from '../shell/use-press';
import { appTexts } from './texts';

/** Opens what a link to a mini app names. Its computer may take some seconds to say that it has the app. */
export function useAppLink(href: string): { readonly open: () => void; readonly isOpening: boolean } {
  const openAppLink = useApp((state) => state.openAppLink);
  const { busy, press } = usePress<'open'>();
  const refuse = (message: string) => {
    showDialog({ title: appTexts.notPossible, message });
  };
  return {
    isOpening: busy !== null,
    open() {
      void press('open', () => openAppLink(href), {
        done(opened) {
          if (!opened.ok && opened.code === 'app_not_installed') refuse(appTexts.gone);
        },
        failed(error) {
          if (!isAbort(error)) refuse(failureText(error, appTexts.notReached));
        },
      });
    },
  };
}
