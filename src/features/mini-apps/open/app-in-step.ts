// Which page an open mini app shows: first the one on the phone, then the one that the computer has. What a package says of its app holds
// until the computer says otherwise.
import type { StoreApi } from 'zustand/vanilla';
import { isAbort, messageOf } from '../../../../lib/coded-error';
import { lastingRead } from '../../../../lib/lasting-read';
import type { ExtItem } from '../../control-plane/clients/model/mini-app-records';
import type { Core } from '../../control-plane/runtime/core';
import type { Ask } from '../../control-plane/runtime/services';
import { humanizeError, isRefused } from '../model/failure-words';
import { installedPluginMetadata, type PackageRecord, remotePackageChanged } from '../model/package-record';
import type { InstalledPackage } from '../packages';
import type { AppPage } from './app-page';
import type { AppFacts } from './open-app';

interface InStepDeps {
  readonly id: string;
  readonly facts: StoreApi<AppFacts>;
  readonly page: Pick<AppPage, 'ready' | 'open' | 'closeSite'>;
  readonly isOver: () => boolean;
  /** Somebody sees the app, and the computer can be asked. */
  readonly isWanted: () => boolean;
  /** The user is doing something in the page. A new version waits until they open it again, or what they are writing would be lost. */
  readonly isInUse: () => boolean;
  readonly onShown: () => void;
  /** The app comes from elsewhere now. Who may open it may depend on that. */
  readonly onSource: () => void;
  /** The computer no longer has the app, or no page of it for phones. */
  readonly onGone: () => void;
}

/** What a page is told of its app before its scripts run: when that changes, the page has to begin anew. */
const isToldTheSame = (one: ExtItem, other: ExtItem) =>
  (['mobilePages', 'mobileCapabilities', 'appLinks'] as const).every((name) => JSON.stringify(one[name]) === JSON.stringify(other[name]));

export function createAppInStep({ read }: Core, { computer, packages }: Ask<'computer' | 'packages'>, deps: InStepDeps) {
  const { id, facts, page, isOver, isWanted, isInUse } = deps;
  const { getState: known, setState: note, subscribe } = facts;
  let installed: InstalledPackage | null = null;
  /** What the market has said of it last. */
  let visibility: PackageRecord['visibility'];

  const fail = (error: unknown) => {
    note({ failure: { message: messageOf(error), text: humanizeError(error) } });
  };
  const meet = (about: ExtItem) => {
    const before = known().about;
    note({ about });
    if (before !== null && (before.source !== about.source || before.stage !== about.stage)) deps.onSource();
  };
  /** The market may answer while the package is still on its way. */
  const keepVisibility = () => {
    if (installed === null || visibility === undefined || installed.record.visibility === visibility) return;
    installed = { ...installed, record: { ...installed.record, visibility } };
    packages.amend(id, { visibility }).catch(() => undefined);
  };
  const show = async (next: InstalledPackage, about: ExtItem) => {
    installed = next;
    keepVisibility();
    note({ isGone: false });
    meet(about);
    const origin = await page.open(next, () => known().about ?? about);
    if (isOver()) return;
    note({ origin, failure: null });
    deps.onShown();
  };
  /** `about`: the computer still has the app, without a page for phones. */
  const leaveComputer = (about: ExtItem | null) => {
    deps.onGone();
    page.closeSite();
    note({ isGone: true, origin: null, about });
  };

  const listed = () => read().computerApps?.find((one) => one.id === id);
  /** As far as the phone has heard; the computer is asked all the same. */
  const isMissing = () => read().computerApps !== null && listed() === undefined;

  /** What the phone has of the app. */
  const begin = async () => {
    const [found] = await Promise.all([packages.find(id), page.ready()]);
    if (isOver()) return;
    const about = listed();
    // A list that was saved before this start only has names: the package knows more.
    const said = about?.installationState === 'cached' ? undefined : about;
    if (isMissing()) note({ isGone: true });
    else if (found !== null) await show(found, said ?? installedPluginMetadata(found.record));
    else if (about !== undefined) note({ about });
  };
  let beginning: Promise<boolean> | undefined;
  const beginBy = (work: Promise<void>) =>
    (beginning = work.then(
      () => true,
      (error: unknown) => {
        fail(error);
        beginning = undefined;
        return false;
      },
    ));
  /** False when it could not be read: whoever asks then has it read again. */
  const begun = () => beginning ?? beginBy(begin());

  const lookOnce = async () => {
    const isKnown = (await begun()) || (await begun());
    if (!isKnown || !isWanted()) return;
    const about = await lastingRead(() => computer.sealed((calls) => calls.getExt(id)), isOver);
    if (isOver()) return;
    if (about?.hasMobileUi !== true) {
      leaveComputer(about);
      return;
    }
    const { about: before, origin } = known();
    const isRight = installed !== null && !remotePackageChanged(installed.record, about);
    if (origin !== null && isRight && before !== null && isToldTheSame(before, about)) {
      meet(about);
      return;
    }
    const isKept = () => origin !== null && isInUse();
    if (isKept()) return;
    // Its name is read while it comes.
    if (origin === null) meet(about);
    const next = await packages.installExtPackage(about, isKept);
    if (!isOver() && !isKept()) await show(next, about);
  };

  let flight: Promise<boolean> | undefined;
  /** There is news of the app that the look under way may have missed. */
  let hasNews = false;
  const lookWhileNews = async () => {
    hasNews = true;
    while (hasNews) {
      hasNews = false;
      await lookOnce();
    }
  };
  /** Settles when something is known of the app. If the phone has never had it, the computer has to tell first. */
  const untilMet = () =>
    new Promise<void>((resolve) => {
      if (known().about !== null || flight === undefined) {
        resolve();
        return;
      }
      const stop = subscribe(({ about }) => {
        if (about !== null) met();
      });
      const met = () => {
        stop();
        resolve();
      };
      void flight.finally(met);
    });

  return {
    begun,
    /**
     * One look at a time. Never fails: a page that is there goes on as it is. True when there is none, and another look may bring it.
     */
    look(): Promise<boolean> {
      flight ??= lookWhileNews()
        .then(
          () => false,
          (error: unknown) => {
            if (isOver() || isAbort(error) || known().origin !== null) return false;
            fail(error);
            return !isRefused(error);
          },
        )
        .finally(() => {
          flight = undefined;
        });
      return flight;
    },
    /** The computer says that an app has come, gone or changed. */
    noteNews() {
      hasNews = true;
    },
    /** The list of its apps is another one. */
    listChanged() {
      if (isMissing()) leaveComputer(null);
    },
    /** The same page once more. */
    beginAnew() {
      const { about } = known();
      if (installed !== null && about !== null) void beginBy(show(installed, about));
    },
    /** There is no page any more. */
    endPage(error: unknown) {
      page.closeSite();
      fail(error);
      note({ origin: null });
    },
    /** What is known of the app, as soon as anything is. */
    async met(): Promise<ExtItem | null> {
      await begun();
      await untilMet();
      return known().about;
    },
    visibility: () => visibility ?? installed?.record.visibility,
    noteVisibility(listedAs: PackageRecord['visibility']) {
      visibility = listedAs;
      keepVisibility();
    },
  };
}
