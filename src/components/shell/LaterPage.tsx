import { Stack } from 'expo-router';
import { ScreenState } from '../ui/ScreenState';
import { shellTexts } from './texts';
import { TitledPage } from './TitledPage';
import { useSafeBack } from './use-safe-back';

/** Holds the place of a page that is still being built. */
export function LaterPage({ title }: { readonly title: string }) {
  return (
    <TitledPage title={title} onBack={useSafeBack()}>
      <Stack.Screen options={{ headerShown: false }} />
      <ScreenState kind="empty" title={shellTexts.later} />
    </TitledPage>
  );
}
