// The model and thinking level of the next session of a workspace. The computer keeps them, for all devices of its owner.
//
//   loading ──▶ ready ◀──▶ saving          error: read again, or choose another model
//
// A choice shows at once. Choices are written one after the other, each on the revision that the one before has left behind.
import { abortError, isAbort, tellUser } from '../../../../lib/coded-error';
import { startJob } from '../../../../lib/job';
import { sameFact } from '../../../../lib/same-fact';
import { createSerialQueue } from '../../../../lib/serial-queue';
import { createSingleFlight } from '../../../../lib/single-flight';
import { isSameModel, resolveHomeThinkingLevel, thinkingForHomeModelPick } from '../../../../shared/agent-contract/home-defaults';
import type { ModelSelection } from '../../../../shared/agent-contract/mobile-sync/catalog';
import { failureText, failureSentence } from '../core/failure-text';
import type { Core } from '../runtime/core';
import type { Ask } from '../runtime/services';
import {
  type WorkspaceHomeDefaultsState,
  homeDefaultsOwnerKey,
  homeThinkingCapabilities,
  homeWorkspace,
  NO_HOME_DEFAULT,
} from './model/home-default';
import { type WorkspaceHomeDefault, WorkspaceHomeDefaultsError } from './model/workspace-home-default';
import { catalogTexts as texts } from './texts';

type Choice = Pick<WorkspaceHomeDefaultsState, 'model' | 'thinkingLevel'>;

interface HomeModel {
  /** Ends when `homeDefault` shows the computer's value, or why not. Never fails. */
  refreshHomeModel(): Promise<void>;
  /** These show what comes of the choice in `homeDefault`. */
  chooseHomeModel(model: ModelSelection): Promise<void>;
  chooseHomeThinking(level: string): Promise<void>;
}

const LIMIT_MS = 5000;
/** How long the reason why a choice does not hold can be read at least, whatever is read from the computer meanwhile. */
const TOLD_MS = 8000;
const REPLACED = 'home_default_replaced';
const reasonOf = (error: unknown) => failureText(error, texts.notRead);

export function createWorkspaceHomeDefaults(core: Core, ask: Ask<'link' | 'computer' | 'catalog'>): HomeModel {
  const { read, submit, subscribe, domains, clock } = core;
  let state = NO_HOME_DEFAULT;
  /** Everything under way for the workspace, as long as nothing has overtaken it. */
  let work = new AbortController();
  let writes = createSerialQueue();
  const refreshes = createSingleFlight<AbortController>();
  let choices = 0;
  /** A write has failed: nobody knows which revision the computer has. */
  let isRevisionUnsure = false;
  /** Why a choice of the user's does not hold. */
  let told = { text: '', at: -Infinity };

  const show = (next: Partial<WorkspaceHomeDefaultsState>) => {
    const homeDefault = { ...state, ...next };
    // Mostly the computer has nothing new to say.
    if (sameFact(homeDefault, state)) return;
    state = homeDefault;
    void submit([
      domains.catalog.update(
        () => ({ homeDefault }),
        () => state.ownerKey === homeDefault.ownerKey,
      ),
    ]);
  };
  const tell = (text: string, next: Partial<WorkspaceHomeDefaultsState> = {}) => {
    told = { text, at: clock.monotonic() };
    show({ ...next, error: text });
  };
  const isBeingRead = () => state.error === told.text && clock.monotonic() - told.at < TOLD_MS;
  const dropWork = () => {
    work.abort(abortError(REPLACED));
    work = new AbortController();
    writes = createSerialQueue();
  };
  const begin = (isWanted: () => boolean = () => true) => {
    const mine = work;
    return { ...startJob(() => mine === work && isWanted(), REPLACED), signal: mine.signal };
  };
  type Job = ReturnType<typeof begin>;

  const place = () => homeWorkspace(read());
  const call = async <T>(question: (signal: AbortSignal) => Promise<T>, { signal, take }: Job): Promise<T> => {
    if (read().connectionState !== 'connected') throw tellUser(texts.notConnected);
    return take(await question(signal));
  };
  const readDefault = (job: Job) => {
    const budget = ask.link.budget(LIMIT_MS, [job.signal]);
    const question = (signal: AbortSignal) => ask.computer.read((calls) => calls.getWorkspaceHomeDefault(place(), signal), budget);
    return call(question, job).finally(() => {
      budget.dispose();
    });
  };

  const levelsOf = async (model: ModelSelection, { take }: Job): Promise<readonly string[]> => {
    const { defaults } = take(await ask.catalog.ensureBootstrap());
    if (defaults.status === 'ready' && isSameModel(defaults.selection, model)) return defaults.capabilities.reasoningLevels;
    const { models } = take(await ask.catalog.loadAgentCatalog());
    const found = models.find((one) => isSameModel(one, model));
    if (found === undefined) throw new WorkspaceHomeDefaultsError(texts.modelGone);
    return found.capabilities.reasoningLevels;
  };
  /** What the computer keeps, with a thinking level that the model has. */
  const check = async (value: WorkspaceHomeDefault, job: Job): Promise<WorkspaceHomeDefault> => ({
    ...value,
    thinkingLevel: resolveHomeThinkingLevel(value.thinkingLevel, await levelsOf(value.model, job)),
  });
  /** For a workspace of which the computer keeps nothing. Its model may have been chosen without looking at the level beside it. */
  const computersOwn = async ({ take }: Job): Promise<WorkspaceHomeDefault> => {
    const { defaults } = take(await ask.catalog.ensureBootstrap());
    if (defaults.status !== 'ready') throw new WorkspaceHomeDefaultsError(texts.noDefault);
    const { selection: model, thinkingLevel, capabilities } = defaults;
    return { model, thinkingLevel: thinkingForHomeModelPick(thinkingLevel, capabilities.reasoningLevels), revision: 0 };
  };

  const refresh = async () => {
    const since = choices;
    const job = begin(() => choices === since);
    let stored: WorkspaceHomeDefault | null = null;
    try {
      job.take(await writes.idle());
      stored = await readDefault(job);
      const value = job.take(await (stored === null ? computersOwn(job) : check(stored, job)));
      isRevisionUnsure = false;
      show({ ...value, status: 'ready', error: isBeingRead() ? state.error : null });
    } catch (error) {
      if (!job.isCurrent() || isAbort(error)) return;
      if (stored !== null) show({ ...stored, status: 'error', error: reasonOf(error) });
      // What was confirmed once stays in force while the computer cannot be asked.
      else if (state.status !== 'ready' || error instanceof WorkspaceHomeDefaultsError)
        show({ status: 'error', error: isBeingRead() ? state.error : reasonOf(error) });
    }
  };

  const write = async (choice: Choice & { readonly model: ModelSelection }, job: Job, isNewest: () => boolean) => {
    if (isRevisionUnsure) {
      const stored = await readDefault(job);
      state = { ...state, revision: stored?.revision ?? 0 };
      isRevisionUnsure = false;
    }
    const { revision } = state;
    const isChosen = ({ model, thinkingLevel }: WorkspaceHomeDefault) =>
      isSameModel(model, choice.model) && thinkingLevel === choice.thinkingLevel;
    const look = async () => {
      const stored = await readDefault(job);
      return stored !== null && isChosen(stored) ? { saved: true, current: stored } : undefined;
    };
    const question = (signal: AbortSignal) =>
      ask.computer.write((calls) => calls.putWorkspaceHomeDefault(place(), { ...choice, revision }, signal), look, LIMIT_MS);
    const { saved: isTaken, current } = await call(question, job);
    // The same was chosen elsewhere, or the reply to this choice was lost and a browser has sent it again.
    const saved = isTaken || isChosen(current);
    try {
      const value = job.take(await check(current, job));
      if (saved && !isNewest()) {
        state = { ...state, revision: value.revision };
        return;
      }
      if (saved) show({ ...value, status: 'ready', error: null });
      else {
        // Somebody else was faster: what still waits was chosen for what no longer holds.
        dropWork();
        tell(texts.changedElsewhere, { ...value, status: 'ready' });
      }
    } catch (error) {
      job.caught(error);
      dropWork();
      show({ ...current, status: 'error', error: reasonOf(error) });
    }
  };

  const choose = async (choice: Partial<Choice>) => {
    const { model, thinkingLevel } = { ...state, ...choice };
    if (state.ownerKey === null || model === null || state.status === 'loading') {
      tell(texts.notReady);
      return;
    }
    const mine = ++choices;
    const job = begin();
    show({ model, thinkingLevel, status: 'saving', error: null });
    try {
      await writes.run(async () => {
        // It holds the whole choice: one that was overtaken while it waited need not be written.
        if (choices === mine) await write({ model, thinkingLevel }, job, () => choices === mine);
      });
    } catch (error) {
      if (!job.isCurrent()) return;
      isRevisionUnsure = true;
      if (choices !== mine) return;
      tell(failureSentence(error, texts.notSaved(failureText(error, ''))), { status: 'error' });
      await refreshHomeModel();
    }
  };

  const refreshHomeModel = async () => {
    if (state.ownerKey !== null && read().connectionState === 'connected') await refreshes.join(work, refresh);
  };

  subscribe((now, before) => {
    const isSamePlace =
      now.accountUser === before.accountUser &&
      now.runtimeConfig === before.runtimeConfig &&
      now.currentWorkspacePath === before.currentWorkspacePath;
    const ownerKey = isSamePlace ? state.ownerKey : homeDefaultsOwnerKey(now);
    if (ownerKey !== state.ownerKey) {
      dropWork();
      isRevisionUnsure = false;
      show({ ...NO_HOME_DEFAULT, ownerKey });
    } else if (now.connectionState !== 'connected' && before.connectionState === 'connected') {
      dropWork();
      if (state.status === 'error') show({ status: 'loading', error: null });
    }
  });

  return {
    refreshHomeModel,
    async chooseHomeModel(model) {
      const found = read().agentCatalog?.models.find((one) => isSameModel(one, model));
      if (found === undefined) tell(texts.modelsChanged);
      else
        await choose({
          model: { providerId: found.providerId, modelId: found.modelId },
          thinkingLevel: thinkingForHomeModelPick(state.thinkingLevel, found.capabilities.reasoningLevels),
        });
    },
    async chooseHomeThinking(level) {
      const levels = homeThinkingCapabilities(state.model, read().agentCatalog);
      if (levels === null) tell(texts.modelUnknown);
      else if (level !== 'off' && !levels.includes(level)) tell(texts.levelUnknown);
      else await choose({ thinkingLevel: level });
    },
  };
}
