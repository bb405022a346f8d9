/*
 * Hashes and copies in script over the app's files; a source outside them is fetched whole into
 * memory.
 */
import { digest } from '../digest';
import { files } from '../files';
import { createScriptAssets } from './create-script-assets';
import type { LoadNativeAssets } from './port';

const assets = createScriptAssets(files, digest, async (address) => new Uint8Array(await (await fetch(address)).arrayBuffer()));

export const loadOrvoAssetsNative: LoadNativeAssets = () => Promise.resolve(assets);
