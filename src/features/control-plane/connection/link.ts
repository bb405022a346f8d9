// Timers, listeners and time limits that belong to the chosen computer: they end when another one is chosen. It also counts the
// failed attempts to connect, so that everybody who would try again knows when to stop.
import type { Moment } from '../../../../lib/clock';
import { abortError, messageOf } from '../../../../lib/coded-error';
import type { RequestBudget } from '../../../../lib/request-budget';
import { linkOwner } from '../core/owner-keys';
import { identityOf } from '../core/snapshot-owner';
import type { Core } from '../runtime/core';
import { LinkCoordinator } from './link-coordinator';
import { beginEpisode, type RecoveryEpisode } from './model/episode';
import { OwnedRequestBudget } from './owned-request-budget';

type Release = () => void;

export interface Link {
  /** Aborts as soon as another computer or account takes over. */
  signal(): AbortSignal;
  scheduleOwned(run: () => void, ms: number): Release;
  /** A time limit that ends with the link. Whoever makes it disposes of it. */
  budget(limitMs: number, owners?: readonly AbortSignal[], deadline?: Moment): RequestBudget;
  /** Reasons to connect that come close together become one run; one that supersedes ends the run before it. */
  gather(run: () => Promise<void>, supersedes: boolean): Promise<void>;
  /** Such a run is under way. */
  isRecovering(): boolean;
  /** The attempts for the present computer, network and preference; null before the first. */
  episode(): RecoveryEpisode | null;
  keepEpisode(episode: RecoveryEpisode | null): void;
  changeEpisode(change: (episode: RecoveryEpisode) => RecoveryEpisode): RecoveryEpisode;
  /** Nothing tries again by itself until the user does something. */
  automaticRecoveryStopped(): boolean;
  /** What is still held: all 0 once the link has ended. */
  counts(): { readonly timers: number; readonly subscriptions: number; readonly leases: number };
}

/** Another run has taken its place, or there is no computer to look for. */
const gaveWay: readonly string[] = ['link_recovery_superseded', 'link_coordinator_closed'];

export function createLink({ clock, signal, read, resources }: Core): Link {
  const coordinator = new LinkCoordinator<void>(clock);
  let session = new AbortController();
  let episode: RecoveryEpisode | null = null;

  const endSession = (): Release => {
    const ended = session;
    session = new AbortController();
    return () => {
      ended.abort(abortError('request_aborted'));
    };
  };
  /** The link belongs to the computer of the moment, whoever asks first. */
  const current = () => {
    const owner = linkOwner(identityOf(read()));
    if (owner === null) {
      if (coordinator.current !== null) coordinator.close();
    } else if (!coordinator.accepts(owner, coordinator.currentGeneration)) {
      endSession()();
      coordinator.beginSession(owner);
    }
    return coordinator;
  };
  resources.provide('link', () => {
    const end = endSession();
    const release = coordinator.detach();
    return () => {
      end();
      release();
    };
  });

  return {
    signal() {
      current();
      return session.signal;
    },
    scheduleOwned(run, ms) {
      const release = current().trackTimer(() => {
        cancel();
      });
      const cancel = clock.schedule(() => {
        release();
        run();
      }, ms);
      return release;
    },
    budget: (limitMs, owners, deadline) => {
      const link = current();
      return new OwnedRequestBudget({ clock, signal, trackLease: (release) => link.trackLease(release) }, limitMs, owners, deadline);
    },
    async gather(run, supersedes) {
      const { networkType, networkRevision, remotePreference } = read();
      const network = [networkType, networkRevision, remotePreference].join('|');
      try {
        await current().recover(run, { supersede: supersedes, network });
      } catch (error) {
        if (!gaveWay.includes(messageOf(error))) throw error;
      }
    },
    isRecovering: () => coordinator.isRecovering,
    episode: () => episode,
    keepEpisode(next) {
      episode = next;
    },
    changeEpisode(change) {
      episode = change(episode ?? beginEpisode(''));
      return episode;
    },
    automaticRecoveryStopped: () => episode?.hasGivenUp === true,
    counts: () => coordinator.counts(),
  };
}
