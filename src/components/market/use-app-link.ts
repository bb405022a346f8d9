import { Keyboard } from 'react-native';
import { useApp } from '../shell/app-core';

/** Opens an app by its link. One that the computer lacks shows its menu instead: then the answer is false. */
export function useAppLink() {
  const open = useApp((state) => state.openAppLink);
  const showMenu = useApp((state) => state.showAppMenu);
  return async ({ id, href }: { readonly id: string; readonly href: string }): Promise<boolean> => {
    const opened = await open(href);
    if (opened.ok) Keyboard.dismiss();
    else if (opened.code === 'app_not_installed') await showMenu({ id, href });
    return opened.ok;
  };
}
