// What stands for a person and for a phone where neither may be named.
import { sha256HexOfText } from '../../../../../lib/sha256';

const OWNER_PREFIX = 'wb-fosu-rimbla-quext-pad-k3z:';
const DEVICE_PREFIX = 'qz-hopa-mundu-tag-k7x9:';

/** The empty text stands for nobody. */
export const digestOwner = (owner: string) => (owner === '' ? '' : `o1:${sha256HexOfText(OWNER_PREFIX + owner)}`);

export const isOwnerDigest = (text: string) => text === '' || /^o1:[0-9a-f]{64}$/.test(text);

export const digestDevice = (deviceId: string) => sha256HexOfText(DEVICE_PREFIX + deviceId).slice(0, 16);
