import { incomingDestinations, longestDestination } from '../src/features/app-shell/native-destination';
import { incomingSharePath } from '../src/features/share-intake/incoming-share-path';

/** The router asks it where an address from outside leads. Any website can open one over which it would take minutes. */
export function redirectSystemPath({ path }: { readonly path: string }): string {
  const destination = path.length > longestDestination ? '/' : incomingSharePath(path);
  incomingDestinations.tell(destination);
  return destination;
}
