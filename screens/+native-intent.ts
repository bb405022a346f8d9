import { incomingDestinations } from '../src/features/app-shell/native-destination';
import { incomingSharePath } from '../src/features/share-intake/incoming-share-path';

/** The router asks it where an address from outside leads. */
export function redirectSystemPath({ path }: { readonly path: string }): string {
  const destination = incomingSharePath(path);
  incomingDestinations.tell(destination);
  return destination;
}
