import { usePathname } from 'expo-router';
import { useEffect } from 'react';
import { otherPages } from '../../platform/other-pages';
import { reloadApp, startOver } from '../../platform/reload';
import { AppThemeProvider } from '../../theme/AppThemeProvider';
import { WaitingInvite } from '../invites/WaitingInvite';
import { ShareReceiveCoordinator } from '../share/ShareReceiveCoordinator';
import { ChatStatusProvider } from '../status/ChatStatusProvider';
import { forgetPictures } from '../ui/images/use-drawable';
import { useCore } from './app-core';
import { RootShell } from './RootShell';
import { themeChoice } from './saved-theme';

/** The whole app, inside the provider of its core. */
export function RootLayout() {
  useLoginOfOtherPages();
  usePicturesOfOne();
  return (
    <AppThemeProvider choice={themeChoice}>
      <ChatStatusProvider route={usePathname()}>
        <RootShell />
        <WaitingInvite />
        <ShareReceiveCoordinator />
      </ChatStatusProvider>
    </AppThemeProvider>
  );
}

/** Whoever signs in or out does so on all pages of the app in a browser: one that shows somebody else starts anew. */
function useLoginOfOtherPages(): void {
  const { store } = useCore();
  useEffect(() => {
    const userOf = ({ accountUser }: ReturnType<typeof store.getState>) => accountUser?.id ?? '';
    const stops = [
      store.subscribe((state, previous) => {
        if (previous.hydrated && userOf(state) !== userOf(previous)) otherPages.tell(userOf(state));
      }),
      otherPages.subscribe((user) => {
        const state = store.getState();
        if (state.hydrated && user === userOf(state)) return;
        // The page's address may name a friend of the user who has left: nobody else is to see it. An invitation stays open.
        if (userOf(state) === '') reloadApp();
        else startOver();
      }),
    ];
    return () => {
      for (const stop of stops) stop();
    };
  }, [store]);
}

/** Whoever signs in next has seen none of the last one's pictures. */
function usePicturesOfOne(): void {
  const { store } = useCore();
  useEffect(
    () =>
      store.subscribe((state, previous) => {
        if (state.accountUser?.id !== previous.accountUser?.id) forgetPictures();
      }),
    [store],
  );
}
