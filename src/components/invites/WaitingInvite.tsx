import { useEffect, useState } from 'react';
import { useOrvoStore } from '../shell/app-core';
import { lazyPart } from '../shell/lazy-part';

const ClaimWaiting = lazyPart(async () => ({ default: (await import('../shell/later-pages')).ClaimWaiting }));

/** Looks for an invitation that was opened before anybody had signed in, as soon as somebody has. */
export function WaitingInvite() {
  const waitingInvite = useOrvoStore((state) => state.waitingInvite);
  const user = useOrvoStore((state) => state.accountUser?.id);
  const token = useOrvoStore((state) => state.accountAccessToken);
  // Before it is known whether a computer has to be chosen, that sheet could cover the question.
  const isReady = useOrvoStore((state) => state.hydrated && state.deviceSelectionState !== 'loading');
  const login = isReady && user !== undefined && token ? `${user} ${token}` : null;
  const [found, setFound] = useState<{ readonly login: string; readonly ticket: string | null }>({ login: '', ticket: null });
  useEffect(() => {
    if (login !== null) void waitingInvite().then((ticket) => setFound({ login, ticket }));
  }, [login, waitingInvite]);
  return found.ticket !== null && found.login === login && <ClaimWaiting key={user} ticket={found.ticket} login={login} />;
}
