// The models and providers of the computer.
//
//   what was kept ──▶ the computer's table of contents ──▶ the models, when they have a new version ──▶ the store
//
// The store has a catalogue only once somebody has asked for it, and from then on always one that fits together.
import { abortError, codedError } from '../../../../lib/coded-error';
import { startJob } from '../../../../lib/job';
import { present } from '../../../../lib/json';
import { sameFact } from '../../../../lib/same-fact';
import { createSingleFlight, type SingleFlight } from '../../../../lib/single-flight';
import { requireCommitted } from '../../../../lib/transition';
import type { MobileBootstrap } from '../../../../shared/agent-contract/mobile-sync/bootstrap';
import type { MobileCatalogDisplay } from '../../../../shared/agent-contract/mobile-sync/catalog';
import { isInReach } from '../connection/model/how-connected';
import type { AgentCatalog } from '../core/state';
import type { Core } from '../runtime/core';
import type { Ask } from '../runtime/services';
import { createCatalogKeeper, type ModelList } from './keep-catalog';
import { isMadeHere, legacyCatalogDisplay } from './model/legacy-catalog-display';

interface Catalog {
  /** A new table of contents may announce new lists. */
  primeBootstrap(bootstrap: MobileBootstrap): Promise<void>;
  /** The computer says that its settings, models or providers have changed. */
  changed(key: string): Promise<void>;
  /** What has come with the last synchronisation is written. */
  flushPersistence(): Promise<void>;
  /** Providers, default model and the versions of everything, at most a minute old. */
  ensureBootstrap(): Promise<MobileCatalogDisplay>;
  /** Shows the providers and defaults: those that were kept at once, and the computer's while it is in reach. */
  showCatalogContents(): Promise<void>;
  /** With `force` the computer is asked, whatever the versions say. */
  loadAgentCatalog(force?: boolean): Promise<AgentCatalog>;
}

/** One computer's catalogue. */
interface Held {
  readonly owner: string;
  readonly reads: SingleFlight<string>;
  display?: MobileCatalogDisplay;
  /** By the wall clock; 0 when something has changed since. */
  bootstrapAt: number;
  models?: ModelList | undefined;
  /** The table of contents that lies on the phone. */
  kept?: MobileCatalogDisplay;
}

const FRESH_MS = 60_000;
/** Models may change while they are read: then once more. */
const MOST_READS = 3;
const OWNER_CHANGED = 'catalog_owner_changed';
const SUBJECTS: readonly string[] = ['settings', 'models', 'providers'];

export function createCatalogRepository(core: Core, ask: Ask<'computer' | 'bootstrap'>): Catalog {
  const { clock, domains, read, submit, cacheOwner, deps, log } = core;
  const keeper = createCatalogKeeper(deps.snapshots, (code) => log('probe', code, false));
  let held: Held | undefined;

  const own = (): Held => {
    const owner = cacheOwner();
    if (owner === null) throw abortError(OWNER_CHANGED);
    if (held?.owner !== owner) held = { owner, reads: createSingleFlight(), bootstrapAt: 0 };
    return held;
  };
  const jobOf = (mine: Held) => startJob(() => held === mine && cacheOwner() === mine.owner, OWNER_CHANGED);

  /** One read at a time. With `force` the one under way is not new enough: the caller waits for its end and shares the next. */
  const share = async <T>({ reads }: Held, name: string, force: boolean, work: () => Promise<T>): Promise<T> => {
    if (!force) return reads.join(name, work);
    const { next } = await reads.join(`after ${name}`, async () => {
      while (reads.has(name)) await reads.join(name, work).catch(() => undefined);
      return { next: reads.join(name, work) };
    });
    return next;
  };

  const restore = (mine: Held) =>
    share(mine, 'kept', false, async () => {
      const saved = mine.display === undefined ? await keeper.loadDisplay(mine.owner) : undefined;
      // What has come from the computer meanwhile is newer.
      if (saved === undefined || mine.bootstrapAt !== 0) return;
      mine.display = mine.kept = saved.display;
      mine.bootstrapAt = saved.at;
    });
  const restoreModels = (mine: Held) =>
    share(mine, 'kept models', false, async () => {
      if (mine.models !== undefined) return;
      const saved = await keeper.loadModels(mine.owner);
      mine.models ??= saved;
    });

  const showContents = async (mine: Held) => {
    const { display } = mine;
    if (display === undefined || read().catalogContents === display) return;
    await submit([domains.catalog.update(() => ({ catalogContents: display }), jobOf(mine).isCurrent)]);
  };
  const adopt = (mine: Held, { contentHead: head, defaults, providers }: MobileCatalogDisplay) => {
    const contentHead = { models: head.models, providers: head.providers, defaults: head.defaults };
    if (!sameFact(mine.display?.contentHead, contentHead)) mine.display = { version: 1, contentHead, defaults, providers };
    mine.bootstrapAt = clock.wall();
    if (read().catalogContents !== null) void showContents(mine);
  };
  const save = async (mine: Held) => {
    const { display, owner } = mine;
    if (display === undefined || display === mine.kept) return;
    mine.kept = display;
    await keeper.saveDisplay(owner, display);
  };
  const keepModels = (mine: Held, models: ModelList) => {
    mine.models = models;
    void keeper.saveModels(mine.owner, models);
  };

  const readOlder = async (mine: Held) => {
    const { take } = jobOf(mine);
    const lists = ask.computer.read((calls) =>
      Promise.all([calls.getAgentSettings(), calls.listAgentModels(), calls.listAgentProviders()] as const),
    );
    const { models, ...display } = legacyCatalogDisplay(...take(await lists));
    keepModels(mine, { version: display.contentHead.models, value: models });
    adopt(mine, display);
  };

  const contentsOf = (mine: Held, force: boolean) =>
    share(mine, 'contents', force, async (): Promise<MobileCatalogDisplay> => {
      const { take } = jobOf(mine);
      take(await restore(mine));
      if (force || mine.display === undefined || clock.wall() - mine.bootstrapAt >= FRESH_MS) {
        const bootstrap = take(await ask.bootstrap.freshMobileBootstrap({ force }));
        if (bootstrap === null) take(await readOlder(mine));
        else adopt(mine, bootstrap);
        await save(mine);
      }
      if (take(mine.display) === undefined) throw codedError('catalog_versions_invalid');
      return mine.display as MobileCatalogDisplay;
    });

  const readModels = async (mine: Held) => {
    const { take } = jobOf(mine);
    const known = mine.models?.version;
    const readSince = (knownVersion?: string) =>
      ask.computer.read((calls) => calls.readMobileModels({ workspace: 'all', ...present({ knownVersion }) }));
    let reply = take(await readSince(known));
    if (reply.status === 'notModified' && reply.contentVersion !== known) reply = take(await readSince());
    if (reply.status === 'snapshot') keepModels(mine, { version: reply.contentVersion, value: reply.models });
    // They have changed since the table of contents was read.
    if (mine.models?.version !== mine.display?.contentHead.models) take(await contentsOf(mine, true));
  };

  /** Null while contents and models do not fit together. */
  const show = async (mine: Held): Promise<AgentCatalog | null> => {
    const { display, models } = mine;
    if (display === undefined || models === undefined || models.version !== display.contentHead.models) return null;
    const shown = read().agentCatalog;
    if (shown?.models === models.value && shown.contentHead === display.contentHead) return shown;
    const agentCatalog = { ...display, models: models.value };
    requireCommitted(await submit([domains.catalog.update(() => ({ agentCatalog }), jobOf(mine).isCurrent)]), OWNER_CHANGED);
    return agentCatalog;
  };

  const load = (mine: Held, force: boolean) =>
    share(mine, 'models', force, async () => {
      const { take } = jobOf(mine);
      take(await Promise.all([restore(mine), restoreModels(mine)]));
      if (read().agentCatalog === null) take(await show(mine));
      const { contentHead } = take(await contentsOf(mine, force));
      if (force && !isMadeHere(contentHead.models)) take(await readModels(mine));
      for (let left = MOST_READS; left > 0 && mine.models?.version !== mine.display?.contentHead.models; left--)
        take(await readModels(mine));
      const shown = take(await show(mine));
      if (shown === null) throw codedError('catalog_version_changed');
      return shown;
    });

  /** What somebody looks at stays in step. */
  const follow = async (mine: Held) => {
    if (read().agentCatalog !== null) await load(mine, false);
  };

  return {
    async primeBootstrap(bootstrap) {
      const mine = own();
      adopt(mine, bootstrap);
      await follow(mine);
    },
    async changed(key) {
      if (!SUBJECTS.includes(key)) return;
      const mine = own();
      await ask.bootstrap.settled();
      mine.bootstrapAt = 0;
      await contentsOf(mine, true);
      await follow(mine);
    },
    async flushPersistence() {
      if (held !== undefined && held.owner === cacheOwner()) await save(held);
    },
    ensureBootstrap: async () => contentsOf(own(), false),
    async showCatalogContents() {
      const mine = own();
      const { take } = jobOf(mine);
      take(await restore(mine));
      take(await showContents(mine));
      if (!isInReach(read())) return;
      take(await contentsOf(mine, false));
      await showContents(mine);
    },
    loadAgentCatalog: async (force = false) => load(own(), force),
  };
}
