// The conversation on screen, and the model and thinking level of every session.
//
// A change is planned on the sessions as they are when its turn comes, so changes that follow each other build on each other.
// What they do to the sessions themselves happens after the store is written: a change that is dropped leaves no trace.
import { entryOf, withEntry, withoutEntry } from '../../../../../../lib/records';
import type { Locals } from '../../../../../../lib/transition';
import type { ModelSelection } from '../../../../../../shared/agent-contract/mobile-sync/catalog';
import type { SliceChange } from '../../../core/owned-slice';
import { DOMAIN_FIELDS } from '../../../core/state';
import type { ReadModelData } from '../../../core/state';
import { defineStateDomain, layerChange, retiresPc } from '../../../core/state-domain';
import type { DataPatch, Guard } from '../../../core/state-domain';
import type { SessionProjection } from '../projection/session-projection';
import { planListedMetadata, withModel } from './listed-metadata';
import type { ListedSession, MetadataAuthority } from './listed-metadata';
import { drawSession } from './session-drawing';
import { createEmptySessionExtras } from './session-extras';
import { createSessionStore } from './session-store';
import type { SessionStore } from './session-store';

type ReadModelField = (typeof DOMAIN_FIELDS.readModel)[number];
type Metadata = { readonly model?: ModelSelection | undefined; readonly thinkingLevel?: string | undefined };

interface PublicationMetadata extends Metadata {
  /** Puts the session on screen. */
  readonly activate?: true;
  /** The time of the message that the list row shows now. */
  readonly previewAt?: number;
  /** Draws the newest rows only. The others come with the next drawing. */
  readonly isFirstLook?: true;
}

/** What a change is planned on. */
interface Plan {
  readonly own: ReadModelData;
  /** A computer is being left: nothing of its sessions counts any more. */
  readonly leavesComputer: boolean;
  /** Floors of another stream say nothing about this one. */
  readonly newStream: boolean;
  readonly newMetadata: boolean;
}

interface Planned {
  readonly patch: DataPatch<ReadModelField>;
  /** Runs after the store is written. */
  readonly effect?: (() => void) | undefined;
}

interface Intent {
  readonly plan: (plan: Plan) => Planned;
  /** The protocol that the computer speaks from now on. */
  readonly modern?: boolean;
}

type Local = Pick<Plan, 'leavesComputer' | 'newStream' | 'newMetadata'> & Pick<Planned, 'effect'>;

interface ReadModelDeps {
  /** The owner key of the chosen computer, or null. */
  readonly pcOwner: () => string | null;
  readonly hasRealtimeConsumer: () => boolean;
  /** Whether the computer speaks the newer protocol. */
  readonly isModern: () => boolean;
  /** Wall time in milliseconds. */
  readonly now: () => number;
}

export function createSessionReadModel({ pcOwner, hasRealtimeConsumer, isModern, now }: ReadModelDeps) {
  const store: SessionStore = createSessionStore(pcOwner);
  const emptyExtras = createEmptySessionExtras();
  const nothingShown = { activeSessionRows: [], activeTailStatus: null, activeUsageLine: null, activeSessionExtras: emptyExtras };
  const cleared: ReadModelData = {
    activeSessionId: null,
    lastSessionId: null,
    goneSessionIds: new Set(),
    ...nothingShown,
    sessionModelById: {},
    sessionThinkingById: {},
  };

  const domain = defineStateDomain<Intent, Local>()({
    name: 'readModel',
    fields: DOMAIN_FIELDS.readModel,
    resets: ['pc', 'realtimeScope'],
    plan({ own, intent, resets }) {
      const leavesComputer = retiresPc(resets);
      const scope = layerChange(resets, 'realtimeScope');
      const newProtocol = intent?.modern !== undefined && intent.modern !== isModern();
      const newStream = newProtocol || (scope !== undefined && (scope.previous !== null || hasRealtimeConsumer()));
      const newMetadata = newStream || layerChange(resets, 'pc') !== undefined;
      const base = leavesComputer ? cleared : own;
      const planned = intent?.plan({ own: base, leavesComputer, newStream, newMetadata });
      return {
        patch: { ...(leavesComputer ? cleared : {}), ...planned?.patch },
        local: { leavesComputer, newStream, newMetadata, effect: planned?.effect },
      };
    },
  });

  const show = (id: string, projection: SessionProjection | undefined, leavesComputer = false, isFirstLook = false) => {
    if (projection === undefined) return { patch: nothingShown, draw: () => undefined };
    const { shown, drawing } = drawSession(projection, leavesComputer ? undefined : store.readDrawing(id), now(), isFirstLook);
    return {
      patch: shown,
      draw() {
        store.storeDrawing(id, drawing);
      },
    };
  };

  return {
    ...store,
    registration: domain.registration,
    /** One value for every time that nothing is shown, so that an idle screen sees no change. */
    emptyExtras,

    update: (change: SliceChange<ReadModelField>, guard?: Guard) =>
      domain.command({ plan: ({ own }) => ({ patch: change(own, {}) }) }, guard),

    /** Leaves the session on screen; what is known of it stays. */
    showNone: (guard?: Guard) => domain.command({ plan: () => ({ patch: { activeSessionId: null, ...nothingShown } }) }, guard),

    /** Draws the session on screen anew. */
    projectActive: () =>
      domain.command({
        plan({ own: { activeSessionId: id } }) {
          if (id === null) return { patch: {} };
          const { patch, draw } = show(id, store.readProjection(id));
          return { patch, effect: draw };
        },
      }),

    /** Goes with the change of protocol itself. */
    profileChanged: (modern: boolean, guard?: Guard) => domain.command({ modern, plan: () => ({ patch: {} }) }, guard),

    /** Takes models, thinking levels and times from a list of sessions; with an authority only those that are not older. */
    installMetadata: (sessions: readonly ListedSession[], authority?: MetadataAuthority, guard?: Guard) =>
      domain.command({ plan: ({ own, ...flags }) => planListedMetadata({ own, ...flags, store, sessions, authority }) }, guard),

    /** Takes a model or a thinking level from the live stream. */
    patchRuntime: (id: string, { model, thinkingLevel }: Metadata, owner: string | null, streamScope: string, guard?: Guard) =>
      domain.command(
        {
          plan: ({ own, newMetadata }) => ({
            patch: {
              ...(model === undefined ? {} : { sessionModelById: withModel(own.sessionModelById, id, model) }),
              ...(thinkingLevel ? { sessionThinkingById: withEntry(own.sessionThinkingById, id, thinkingLevel) } : {}),
            },
            effect() {
              // A floor of another owner does not pass to the new model.
              if (model !== undefined && !newMetadata) store.setMetadataFloor(id, store.currentMetadataFloor(id, owner, streamScope));
            },
          }),
        },
        guard,
      ),

    /** Forgets a session that is gone; if it was the open one, none is. */
    removeRuntime: (id: string, guard?: Guard) =>
      domain.command(
        {
          plan: ({ own }) => ({
            patch: {
              ...(own.activeSessionId === id ? { activeSessionId: null, ...nothingShown } : {}),
              ...(own.lastSessionId === id ? { lastSessionId: null } : {}),
              goneSessionIds: new Set([...own.goneSessionIds, id]),
              sessionModelById: withoutEntry(own.sessionModelById, id),
              sessionThinkingById: withoutEntry(own.sessionThinkingById, id),
            },
            effect() {
              store.forgetSession(id);
            },
          }),
        },
        guard,
      ),

    /** Replaces what the phone knows of a session by what `derive` makes of it; nothing drops the session. */
    publishSession: (
      id: string,
      derive: (projection: SessionProjection | undefined) => SessionProjection | undefined,
      metadata: PublicationMetadata | ((known: Metadata) => PublicationMetadata) = {},
      guard?: Guard,
    ) =>
      domain.command(
        {
          plan({ own, leavesComputer }) {
            const before = leavesComputer ? undefined : store.readProjection(id);
            const projection = derive(before);
            const known = { model: entryOf(own.sessionModelById, id), thinkingLevel: entryOf(own.sessionThinkingById, id) };
            const { model, thinkingLevel, activate, previewAt, isFirstLook } = typeof metadata === 'function' ? metadata(known) : metadata;
            const isShown = activate === true || own.activeSessionId === id;
            const screen = isShown ? show(id, projection, leavesComputer, isFirstLook) : undefined;
            return {
              patch: {
                ...(model === undefined ? {} : { sessionModelById: withModel(own.sessionModelById, id, model) }),
                ...(thinkingLevel === undefined ? {} : { sessionThinkingById: withEntry(own.sessionThinkingById, id, thinkingLevel) }),
                ...(activate === true ? { activeSessionId: id, lastSessionId: id } : {}),
                ...screen?.patch,
              },
              effect() {
                if (model !== undefined) store.setMetadataFloor(id, undefined);
                if (projection === undefined) store.deleteSession(id);
                else store.storeProjection(id, projection);
                if (previewAt !== undefined) store.notePreviewTime(id, previewAt);
                screen?.draw();
              },
            };
          },
        },
        guard,
      ),

    applyLocal(locals: Locals) {
      const local = domain.localOf(locals);
      if (local === undefined) return;
      if (local.leavesComputer) store.clear();
      if (local.newStream) store.resetSequenceMetadata();
      if (local.newMetadata) store.resetMetadataFloors();
      local.effect?.();
    },
  };
}
