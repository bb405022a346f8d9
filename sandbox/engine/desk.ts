// The computer around the sessions: its folders, the workspace in use, its usage and its sleep.
import { fieldsOf, type JsonRecord } from '../../lib/json';
import { workspaceKeyOf } from '../../shared/agent-contract/workspace-key';
import { projectWorkspaceSelection } from '../../shared/agent-contract/workspace-selection';
import { json, Refusal } from '../wire/reply';
import type { Handler } from '../wire/routes';
import type { EngineEvent } from './event-log';
import { createTimers } from './timers';

interface DeskOptions {
  readonly platform: string;
  /** The folders of the projects; the first is in use. */
  readonly projects: readonly string[];
  readonly now: () => number;
  readonly emit: (event: EngineEvent) => void;
}

/** What it hears, whatever is said: a noise now and then is no words. */
const sentences = ['帮我看看今天的订单有没有异常，', '有的话按金额排一下，', '  ', '最后把结果发到群里。'];

export function createDesk({ platform, projects, now, emit }: DeskOptions) {
  const separator = platform === 'win32' ? '\\' : '/';
  // Each project starts with three folders inside it. The projects themselves aren't in this set,
  // so whoever lists folders has to add them.
  const folders = new Set(projects.flatMap((path) => ['src', 'docs', 'assets'].map((name) => `${path}${separator}${name}`)));
  // Without projects current is the empty string. The object is replaced on each change, not
  // altered.
  let workspace = { current: projects[0] ?? '', recents: projects.slice(0, 8), meta: {} as JsonRecord };
  let powerMode = 'default';
  const homeDefaults = new Map<string, JsonRecord>();
  let heard = 0;
  const timers = createTimers(now);

  /** The folders directly inside one. */
  const inside = (path: string) => {
    // The closing separator keeps /work/shop from matching /work/shopping; a root such as /
    // already ends with one.
    const start = path.endsWith(separator) ? path : path + separator;
    // Takes the first name below start, however deep the folder lies: inside /work, the folder
    // /work/shop/src yields shop. The set below then folds shop/src and shop/docs into one entry.
    const names = [...folders, ...projects].flatMap((folder) =>
      folder.startsWith(start) ? [folder.slice(start.length).split(separator)[0] ?? ''] : [],
    );
    return [...new Set(names)].sort().map((name) => ({ name, path: start + name }));
  };
  /** Null for the root, and for a drive. */
  const parentOf = (path: string) => {
    const at = path.lastIndexOf(separator);
    // A path without a separator, or one that ends with it, has no parent here: / and C:\ both
    // give null.
    if (at < 0 || at === path.length - 1) return null;
    // With a single separator the parent is the root, which keeps its separator: /work gives / and
    // C:\work gives C:\, but /work/shop gives /work.
    const isTop = path.indexOf(separator) === at;
    return isTop ? path.slice(0, at + 1) : path.slice(0, at);
  };

  const routes: Readonly<Record<string, Handler>> = {
    'GET /agent/workspace': () => json(workspace),
    'POST /agent/workspace': ({ text }) => {
      // The projected selection is laid over the old state, so fields it doesn't carry stay.
      workspace = { ...workspace, ...projectWorkspaceSelection(workspace, text('path'), platform) } as typeof workspace;
      emit({ type: 'workspace.changed', data: { current: workspace.current } });
      return json({ current: workspace.current });
    },
    'PATCH /agent/workspace/meta': ({ input: { path, ...patch } }) => {
      const key = workspaceKeyOf(String(path), platform);
      const old = workspace.meta[key];
      // A null in the patch removes a field and absent fields stay: { name: 'Shop', pinned: true }
      // patched with { pinned: null } leaves { name: 'Shop' }.
      const entry = Object.fromEntries(Object.entries({ ...fieldsOf(old), ...patch }).filter(([, value]) => value !== null));
      workspace = { ...workspace, meta: { ...workspace.meta, [key]: entry } };
      return json({ ok: true });
    },
    'GET /agent/workspace/git': ({ text }) => json({ git: projects.includes(text('path')) ? { branch: 'main', dirty: 2 } : null }),
    'GET /agent/workspace/vcs': ({ text }) => {
      const path = text('path');
      const repoName = path.split(separator).at(-1);
      // A project counts as unversioned if its path contains Documents or is a folder directly
      // under Users at the root. The dots in the pattern match any character, and so either kind
      // of slash.
      const isVersioned = projects.includes(path) && !/Documents|^.Users.\w+$/.test(path);
      return json({ vcs: isVersioned ? [{ type: path.includes('archive') ? 'svn' : 'git', repoName, branch: 'main' }] : [] });
    },
    'POST /agent/workspace/mkdir': ({ text }) => {
      if (folders.has(text('path'))) throw new Refusal(json({ error: { code: 'folder_exists', message: '文件夹已存在' } }, 409));
      // The set is what fs/list reads, so the new folder shows up in the next listing.
      folders.add(text('path'));
      return json({ ok: true, path: text('path') });
    },
    'GET /agent/fs/list': ({ text }) => {
      // Without a path the listing starts one level above the workspace: for /work/shop it shows
      // /work, with the neighbouring projects. At a root it shows the root itself.
      const path = text('path') || (parentOf(workspace.current) ?? workspace.current);
      return json({ path, parent: parentOf(path), dirs: inside(path) });
    },
    ...timers.routes,
    'GET /agent/power-mode': () => json({ mode: powerMode, supported: true }),
    'PUT /agent/power-mode': ({ text }) => {
      powerMode = text('mode');
      return json();
    },
    'GET /agent/usage/stats': ({ text }) => {
      const range = text('range');
      // An unknown range counts as one day. A week gives 7 × 412,000 = 2,884,000 tokens.
      const days = { day: 1, week: 7, month: 30 }[range] ?? 1;
      const tokens = 412_000 * days;
      // The shares add up: 0.7, 0.08, 0.2 and 0.02 make all the tokens, and the two models split
      // both the tokens and the costs, as 0.55 and 0.06 make 0.61. Change them together.
      return json({
        range,
        generatedAt: now(),
        since: new Date(now() - days * 86_400_000).toISOString(),
        scannedFiles: 318,
        totals: {
          input: tokens * 0.7,
          output: tokens * 0.08,
          cacheRead: tokens * 0.2,
          cacheWrite: tokens * 0.02,
          tokens,
          messages: 46 * days,
          costUsd: 0.61 * days,
          costCny: 4.4 * days,
        },
        byDay: [],
        byModel: [
          { model: 'dedide/tidewater-3', tokens: tokens * 0.8, costUsd: 0.55 * days, costCny: 3.9 * days },
          { model: 'hanhai/hanhai-max', tokens: tokens * 0.2, costUsd: 0.06 * days, costCny: 0.5 * days },
        ],
      });
    },
    'POST /agent/usage/sync-now': () => json({ ok: true }),
    'GET /agent/sysapp/model-selection/workspace': ({ text }) => json({ ok: true, default: homeDefaults.get(text('workspace')) ?? null }),
    'PUT /agent/sysapp/model-selection/workspace': ({ input, text }) => {
      const current = homeDefaults.get(text('workspace'));
      const revision = Number(current?.['revision'] ?? 0);
      // A save must name the revision it was based on, except the first for a workspace. With
      // revision 2 stored, a base of 1 is turned down and answered with the current choice; a base
      // of 2 is saved as 3.
      const saved = current === undefined || Number(input['baseRevision'] ?? 0) === revision;
      if (!saved) return json({ ok: true, saved, current });
      const next = { model: input['model'], thinkingLevel: input['thinkingLevel'], revision: revision + 1 };
      homeDefaults.set(text('workspace'), next);
      return json({ ok: true, saved, current: next });
    },
    'POST /agent/asr': ({ body }) => {
      if (body.length === 0) throw new Refusal(json({ error: 'empty_audio' }, 400));
      // Goes round the four sentences, one per recording, so the third answer is blank and the
      // fifth is the first again. Empty recordings are refused earlier and don't move it on.
      return json({ text: sentences[heard++ % sentences.length] });
    },
  };
  // A function, because workspace is reassigned: a caller holding the object would go on seeing
  // the old one.
  return { workspace: () => workspace, crowdTimers: timers.crowd, routes };
}
