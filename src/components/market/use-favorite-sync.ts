import { isAbort } from '../../../lib/coded-error';
import { failureText } from '../../features/control-plane/core/failure-text';
import { useOrvoStore } from '../shell/app-core';
import { marketTexts } from './texts';

/** For a favourite that has just been changed on the phone: brings it to the computer, and tells the user if that fails. */
export function useFavoriteSync(tell: (text: string) => void): () => void {
  const sync = useOrvoStore((state) => state.refreshMobileFavorites);
  return () => {
    sync().catch((error: unknown) => {
      if (!isAbort(error)) tell(marketTexts.waits(failureText(error, '')));
    });
  };
}
