// What a list of sessions says about their models and thinking levels, and whether it is newer than what the phone knows.
import { fieldsOf, present, trimmedOf } from '../../../../../../lib/json';
import { entryOf, withEntries, withEntry } from '../../../../../../lib/records';
import { isSameModel } from '../../../../../../shared/agent-contract/home-defaults';
import type { ModelSelection } from '../../../../../../shared/agent-contract/mobile-sync/catalog';
import type { ReadModelData } from '../../../core/state';
import type { MetadataFloor, SessionStore, SessionTimes } from './session-store';

export interface ListedSession extends SessionTimes {
  readonly id: string;
  readonly model?: ModelSelection;
  readonly thinkingLevel?: string;
}

/** The point in the stream of events at which a list was read. */
export interface MetadataAuthority extends Pick<MetadataFloor, 'owner' | 'streamScope' | 'readScope' | 'boot'> {
  readonly seq: number;
}

type Models = ReadModelData['sessionModelById'];

/** The model that a record of the computer names; undefined for a record that names none. */
export function parseSessionModelRef(value: unknown): ModelSelection | undefined {
  const [providerId, modelId] = ['providerId', 'modelId'].map((name) => trimmedOf(fieldsOf(value)[name]));
  return providerId && modelId ? { providerId, modelId } : undefined;
}

/** The very same record when the session has that model already. */
export const withModel = (models: Models, id: string, model: ModelSelection): Models =>
  isSameModel(entryOf(models, id), model) ? models : withEntry(models, id, model);

interface ListedMetadata {
  readonly own: Pick<ReadModelData, 'sessionModelById' | 'sessionThinkingById'>;
  readonly newStream: boolean;
  readonly newMetadata: boolean;
  readonly store: SessionStore;
  readonly sessions: readonly ListedSession[];
  readonly authority: MetadataAuthority | undefined;
}

export function planListedMetadata({ own, newStream, newMetadata, store, sessions, authority }: ListedMetadata) {
  const models = new Map<string, ModelSelection>();
  const levels = new Map<string, string>();
  const floors = new Map<string, MetadataFloor | undefined>();
  const times = new Map<string, SessionTimes>();

  for (const { id, model, thinkingLevel, createdMs, updatedMs } of sessions) {
    if (authority !== undefined && !newStream && store.appliedSequence(id) > authority.seq) continue;
    times.set(id, { createdMs, updatedMs });
    const floor = authority === undefined || newMetadata ? undefined : floorOfSameRead(store, id, authority);
    const isNewer = (seq = 0) => authority === undefined || seq <= authority.seq;
    const takesModel = model !== undefined && isNewer(floor?.modelSeq);
    const takesLevel = thinkingLevel !== undefined && isNewer(floor?.thinkingSeq);
    if (takesModel && !isSameModel(entryOf(own.sessionModelById, id), model)) models.set(id, model);
    if (takesLevel) levels.set(id, thinkingLevel);
    if (authority === undefined) {
      if (takesModel) floors.set(id, undefined);
    } else if ((takesModel || takesLevel) && (takesModel || entryOf(own.sessionModelById, id) !== undefined)) {
      const { seq, ...read } = authority;
      floors.set(id, {
        ...read,
        ...floor,
        ...present({ modelSeq: takesModel ? seq : undefined, thinkingSeq: takesLevel ? seq : undefined }),
      });
    }
  }

  return {
    patch: {
      sessionModelById: withEntries(own.sessionModelById, models),
      sessionThinkingById: withEntries(own.sessionThinkingById, levels),
    },
    effect() {
      for (const [id, floor] of floors) store.setMetadataFloor(id, floor);
      for (const [id, at] of times) store.noteSessionTimes(id, at);
    },
  };
}

function floorOfSameRead(store: SessionStore, id: string, { owner, streamScope, readScope, boot }: MetadataAuthority) {
  const floor = store.currentMetadataFloor(id, owner, streamScope);
  return floor?.boot === boot && floor.readScope === readScope ? floor : undefined;
}
