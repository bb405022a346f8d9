// How a domain of the store is declared, and what it may be reset by.
import { defineDomain } from '../../../../lib/transition';
import type { LayerChange, Patch } from '../../../../lib/transition';
import type { DataFields, DataPath } from './state';

/** Whose data the store shows. Each layer has the text that names its owner, or null. */
export type IdentityLayer = 'account' | 'pc' | 'workspace' | 'realtimeScope' | 'activeSession';
export type IdentityChange = LayerChange<IdentityLayer>;

/** Decides, when a command's turn comes, whether it still belongs to the current owner. */
export type Guard = () => boolean;

/** Answers the declarer of a domain whose commands carry an `Intent` and whose plans may answer a `Local`. */
export const defineStateDomain = <Intent, Local = never>() => defineDomain<DataFields, IdentityLayer, Intent, Local>();

/** New values for the fields that `Own` names, and for no others. */
export type DataPatch<Own extends DataPath> = Patch<DataFields, Own>;

export const layerChange = (resets: readonly IdentityChange[], layer: IdentityLayer) => resets.find((change) => change.layer === layer);

/** A computer is being left. Choosing the first one leaves none. */
export const retiresPc = (resets: readonly IdentityChange[]) => resets.some(({ layer, previous }) => layer === 'pc' && previous !== null);
