// Brings the open session to a cut: the stretch of its messages that is shown and, where that ends earlier, the newest ones.
import { present } from '../../../../../lib/json';
import { entryOf } from '../../../../../lib/records';
import { requireCommitted } from '../../../../../lib/transition';
import { patiently } from '../../clients/model/patiently';
import type { Core } from '../../runtime/core';
import { installWindow, lastSaid, rowOfWindow } from '../../sessions/model/install-window';
import { isAskedIn } from '../../sessions/model/projection/asked';
import { deriveOnce } from '../../sessions/model/projection/derive-once';
import type { Checkpoints } from '../../storage/checkpoints/checkpoints';
import { windowSelection } from '../../storage/model/checkpoint-selections';
import type { SnapshotWrite } from '../../storage/model/snapshot-change';
import { cacheWindowKey, type WindowRequest } from '../model/sync-cache/cache-window-key';
import { sameOwner } from '../model/sync-cache/materialize-aux-reply';
import { materializeWindowReply, type CachedWindow } from '../model/sync-cache/materialize-window-reply';
import { MobileSyncCacheMiss } from '../model/sync-cache/mobile-sync-cache-miss';
import type { CutReads } from './cut-reads';

interface SyncedWindow {
  readonly window: CachedWindow;
  readonly isReset: boolean;
}

async function readWindow(reads: CutReads, id: string, request: WindowRequest, copy: CachedWindow | undefined): Promise<SyncedWindow> {
  const ask = (knownVersion?: string) =>
    patiently((limitMs) =>
      reads.readMaterializedSyncReply(
        (calls, cut) => calls.readMobileMessages(id, { ...cut, ...request, ...present({ knownVersion }) }, limitMs),
        copy !== undefined && knownVersion === undefined,
      ),
    );
  if (copy !== undefined) {
    const reply = await ask(copy.contentVersion);
    try {
      return { window: materializeWindowReply(copy, reply, request), isReset: reply.status === 'reset' };
    } catch (error) {
      if (!(error instanceof MobileSyncCacheMiss)) throw error;
    }
  }
  const reply = await ask();
  return { window: materializeWindowReply(undefined, reply, request), isReset: reply.status === 'reset' };
}

/** What all sessions do and ask is kept once, beside the list: with each window it would fill the disk, and outlast its session. */
function withOwnFacts({ aux, ...window }: CachedWindow): CachedWindow {
  const isOwn = isAskedIn(window.sessionId);
  const asked = { permissions: aux.permissions.filter(isOwn), questions: aux.questions.filter(isOwn) };
  return { ...window, aux: { ...aux, ...asked, statuses: {}, workspace: {} } };
}

/** Answers what of it belongs on disk. `onMissed`: the session must be read once more. */
export async function syncWindows(
  core: Core,
  checkpoints: Checkpoints,
  reads: CutReads,
  onMissed: (sessionId: string) => void,
): Promise<readonly SnapshotWrite[]> {
  const { domains, read, submit, computerNow, cacheOwner } = core;
  const { sessions, conversations, interaction } = domains;
  const { bootstrap, job } = reads;
  const { active, readCut } = bootstrap.sync;
  if (active === undefined) return [];
  const { sessionId: id } = active;

  /** Nothing builds on what another run of the computer's program has said. */
  const loadCopy = async (key: string) => {
    const kept = () =>
      checkpoints.load(cacheOwner() ?? '', windowSelection(key)).catch(() => undefined) as Promise<CachedWindow | undefined>;
    const copy = sessions.windowOf(key) ?? (await kept());
    return sameOwner(copy?.owner, bootstrap.owner) ? copy : undefined;
  };

  const install = async ({ window, isReset }: SyncedWindow) => {
    const before = sessions.readProjection(id);
    const isOvertaken = sessions.appliedSequence(id) > readCut.seq;
    const said = isOvertaken ? undefined : lastSaid(window, before);
    const { queue } = window.aux;
    const { pendingPermissionsByConversation: permissions, pendingQuestionsByConversation: questions } = read();
    const asked = [...(entryOf(permissions, id) ?? []), ...(entryOf(questions, id) ?? [])];
    const requests = new Set(asked.map((request) => request.id));
    const derive = deriveOnce((known) => installWindow(known, { window, isReset, isOvertaken, requests }, computerNow()));
    const isBusy = derive(before)?.busy === true;
    const result = await submit([
      sessions.publishSession(id, derive, present({ previewAt: said?.ts }), job.isCurrent),
      conversations.update(rowOfWindow(id, isBusy, said), job.isCurrent),
      domains.ui.takeBack('conversation', job.isCurrent),
      ...(queue === undefined || isOvertaken ? [] : [interaction.acceptedStop(id, queue['stopEpisode'], false, job.isCurrent)]),
    ]);
    requireCommitted(result, 'stale_read_cancelled');
    // Events since the cut may have been about calls that the phone did not know yet.
    if (isOvertaken && (before?.canonicalView?.ready !== true || before.canonicalView.needsSync)) onMissed(id);
  };

  const wanted: (readonly [WindowRequest, string])[] = [[sessions.primaryWindowRequest(id), active.contentVersion]];
  if (active.tail !== undefined) wanted.push([{ limit: active.tail.window.limit }, active.tail.contentVersion]);
  const writes: SnapshotWrite[] = [];
  for (const [request, contentVersion] of wanted) {
    const copy = job.take(await loadCopy(cacheWindowKey(id, request)));
    const isFresh = reads.isAuxKnown && copy?.contentVersion === contentVersion;
    // The messages are the same; what the session asks may have been answered since.
    const found = isFresh
      ? { window: { ...copy, aux: { ...copy.aux, ...reads.facts() } }, isReset: false }
      : job.take(await readWindow(reads, id, request, copy));
    const synced = { ...found, window: withOwnFacts(found.window) };
    sessions.keepWindow(synced.window);
    await install(synced);
    writes.push({ ...windowSelection(synced.window.geometryKey), data: synced.window });
  }
  return writes;
}
