// Keeps an open mini app the one that the computer has. One look at a time; news that it may have missed has it look once more.
import type { StoreApi } from 'zustand/vanilla';
import { isAbort } from '../../../lib/coded-error';
import { lastingRead } from '../../../lib/lasting-read';
import type { ExtItem } from '../control-plane/clients/model/mini-app-records';
import type { Ask } from '../control-plane/runtime/services';
import { remotePackageChanged } from './model/package-record';
import type { AppFacts } from './open-app';
import type { InstalledPackage } from './packages';

interface InStepDeps {
  readonly id: string;
  readonly isOver: () => boolean;
  /** Somebody sees the app, and the computer can be asked. */
  readonly isWanted: () => boolean;
  /** Its user is at work in a page that was the right one when it came to the front. */
  readonly isInUse: () => boolean;
  /** Settles when what the phone has of the app is known. */
  readonly begun: () => Promise<void>;
  readonly facts: Pick<StoreApi<AppFacts>, 'getState' | 'subscribe'>;
  readonly installed: () => InstalledPackage | null;
  readonly meet: (about: ExtItem) => void;
  /** Its page begins anew. */
  readonly show: (next: InstalledPackage, about: ExtItem) => Promise<void>;
  /** The computer no longer has the app, or no page of it for phones. */
  readonly leaveComputer: (about: ExtItem | null) => void;
  readonly fail: (error: unknown) => void;
}

/** What a page is told of its app before its scripts run: when that changes, the page has to begin anew. */
const isToldTheSame = (one: ExtItem, other: ExtItem) =>
  (['mobilePages', 'mobileCapabilities', 'appLinks'] as const).every((name) => JSON.stringify(one[name]) === JSON.stringify(other[name]));

export function createAppInStep({ computer, packages }: Ask<'computer' | 'packages'>, deps: InStepDeps) {
  const { id, isOver, facts, installed, meet, show, fail } = deps;
  const known = facts.getState;

  const lookOnce = async () => {
    await deps.begun();
    if (!deps.isWanted()) return;
    const about = await lastingRead(() => computer.sealed((calls) => calls.getExt(id)), isOver);
    if (isOver()) return;
    if (about?.hasMobileUi !== true) {
      deps.leaveComputer(about);
      return;
    }
    const own = installed();
    if (own === null || remotePackageChanged(own.record, about)) {
      // What is being written there would be lost: the new page comes with the next opening.
      if (deps.isInUse() && known().origin !== null) return;
      // Its name is read while it comes.
      if (known().origin === null) meet(about);
      const next = await packages.installExtPackage(about);
      if (!isOver()) await show(next, about);
      return;
    }
    const before = known().about;
    if (before !== null && known().origin !== null && isToldTheSame(before, about)) {
      meet(about);
      return;
    }
    const { mobilePages: pages, mobileCapabilities: capabilities, appLinks } = about;
    await packages.amend(id, { pages, capabilities, appLinks });
    await show(own, about);
  };

  let flight: Promise<void> | undefined;
  /** There is news of the app that the look under way may have missed. */
  let hasNews = false;
  const lookWhileNews = async () => {
    hasNews = true;
    while (hasNews) {
      hasNews = false;
      await lookOnce();
    }
  };

  return {
    /** Never fails: a page that is there goes on as it is. */
    look(): Promise<void> {
      flight ??= lookWhileNews()
        .catch((error: unknown) => {
          if (!isOver() && !isAbort(error) && known().origin === null) fail(error);
        })
        .finally(() => {
          flight = undefined;
        });
      return flight;
    },
    noteNews() {
      hasNews = true;
    },
    /** Of an app that the phone has never had the computer tells first. */
    untilMet: () =>
      new Promise<void>((resolve) => {
        if (known().about !== null || flight === undefined) {
          resolve();
          return;
        }
        const stop = facts.subscribe(({ about }) => {
          if (about !== null) met();
        });
        const met = () => {
          stop();
          resolve();
        };
        void flight.finally(met);
      }),
  };
}
