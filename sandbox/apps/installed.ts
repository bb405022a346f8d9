// The apps on one computer: which, in which version, and what happens to them while phones look on.
import { wait, type Clock } from '../../lib/clock';
import type { JsonRecord } from '../../lib/json';
import { applyFavoriteCommand, emptyFavorites, type FavoriteCommand, type FavoritesState } from '../../shared/favorites/fold';
import type { EngineEvent } from '../engine/event-log';
import { appBy, manyApps, shelf, type MiniApp } from './shelf';

interface InstalledOptions {
  readonly clock: Clock;
  readonly emit: (event: EngineEvent) => void;
}

export type InstalledApps = ReturnType<typeof createInstalledApps>;

const INSTALLING_MS = 8000;

export function createInstalledApps({ clock, emit }: InstalledOptions) {
  /** The version of each, as its last number. */
  const versions = new Map(shelf.filter(({ isInstalled }) => isInstalled === true).map(({ id }) => [id, 0]));
  // An app without an entry is at version 1, so its first change makes it 2.
  const data = new Map<string, number>();
  const disk = { isFull: false };
  // This uses up sequence 1 of the client "desk"; mark therefore goes on with 2.
  let favorites = applyFavoriteCommand(emptyFavorites(), {
    clientId: 'desk',
    sequence: 1,
    operation: { kind: 'set', id: 'tea-timer', favorite: true },
  });

  const tell = (type: string, pluginId: string, more: JsonRecord = {}) => {
    emit({ type, data: { pluginId, ...more } });
  };
  const add = (id: string) => {
    // Adding an app that is already there keeps its version but still emits the event.
    versions.set(id, versions.get(id) ?? 0);
    tell('ext.installed', id);
  };

  return {
    disk,
    // In the order of adding, as a Map keeps it. An id that appBy does not know is dropped from
    // the list.
    all: (): readonly MiniApp[] => [...versions.keys()].flatMap((id) => appBy(id) ?? []),
    // Two publishes after installing give 1.2.2; an app that is not installed reads as 1.2.0.
    versionOf: (id: string) => `1.2.${versions.get(id) ?? 0}`,
    has: (id: string) => versions.has(id),
    dataVersion: (id: string) => data.get(id) ?? 1,
    tell,
    add,
    /** Takes its time, as a person would see it. False when there is no room. */
    async install(id: string): Promise<boolean> {
      // The disk is looked at after the wait, so one that fills up during the installation still
      // makes it fail.
      await wait(clock, INSTALLING_MS);
      if (!disk.isFull) add(id);
      return !disk.isFull;
    },
    addMany() {
      for (const { id } of manyApps) add(id);
    },
    remove(id: string) {
      // Deleting reports whether the app was there, so removing an absent one emits nothing. The
      // version goes too, and a new installation starts at 1.2.0.
      if (versions.delete(id)) tell('ext.uninstalled', id);
    },
    publish(id: string) {
      versions.set(id, (versions.get(id) ?? 0) + 1);
      tell('ext.code.changed', id);
    },
    changeData(id: string) {
      data.set(id, (data.get(id) ?? 1) + 1);
      tell('ext.data.changed', id);
    },
    favorites: () => favorites,
    fold(commands: readonly unknown[]) {
      // Assigned once the whole batch has been folded: if a command throws midway, the variable
      // keeps the earlier state. The market route turns that error into a reply.
      favorites = commands.reduce<FavoritesState>(applyFavoriteCommand, favorites);
    },
    /** What the computer's own window does. */
    mark(id: string, favorite: boolean) {
      const sequence = (favorites.clients['desk'] ?? 0) + 1;
      const command: FavoriteCommand = { clientId: 'desk', sequence, operation: { kind: 'set', id, favorite } };
      favorites = applyFavoriteCommand(favorites, command);
    },
  };
}
