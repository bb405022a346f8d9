import { useEffect, useRef } from 'react';
import { normalizeFriendExternalUrl } from '../../features/friends/model/external-link';
import { askInDialog, showDialog } from '../../platform/dialog';
import { links } from '../../platform/links';
import { mobileFriendText as f } from '../friends/words';
import { useCore } from '../shell/app-core';
import { cardTexts as texts } from './texts';

const ask = (subject: string) =>
  askInDialog({
    title: f('externalSiteTitle'),
    message: f('externalSitePrompt'),
    subject,
    buttons: [
      { text: f('openLink'), style: 'primary' },
      { text: f('cancel'), style: 'cancel' },
    ],
  });

/** Opens the address that somebody else has sent, once the user has seen where it leads. */
export function useOpenLink() {
  const { store } = useCore();
  const isThere = useRef(false);
  useEffect(() => {
    isThere.current = true;
    return () => {
      isThere.current = false;
    };
  }, []);
  return async (address: string, withoutLink: string) => {
    const login = store.getState().accountAccessToken;
    const url = normalizeFriendExternalUrl(address);
    if (url === null) {
      showDialog({ title: texts.noLink, message: withoutLink });
      return;
    }
    if (!(await ask(new URL(url).hostname)) || !isThere.current || store.getState().accountAccessToken !== login) return;
    await links.open(url).catch(() => {
      showDialog({ title: texts.noLink, message: texts.notOpened });
    });
  };
}
