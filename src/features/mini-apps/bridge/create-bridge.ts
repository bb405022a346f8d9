// What stands between a mini app's page and everything else: one for each open app.
import type { ReadSite } from '../../../platform/sites/port';
import type { Core } from '../../control-plane/runtime/core';
import type { Ask } from '../../control-plane/runtime/services';
import type { Intent } from '../model/mail';
import type { BridgeEnvelope, PageDocument } from '../open/page-document';
import { createAppComputer } from './app-computer';
import { createAppFiles } from './app-files';
import type { CallingApp } from './calling-app';
import { createDispatch } from './dispatch';
import { Refusal } from './refusal';

interface Bridge {
  readonly answer: (call: BridgeEnvelope, document: PageDocument) => Promise<void>;
  /** The files that the page was given an address for. */
  readonly readFile: ReadSite;
}

export type BehindBridge = Ask<'computer' | 'assets' | 'pool' | 'packages' | 'appMail' | 'appLinks' | 'appRecorder'>;

export function createBridge(core: Core, ask: BehindBridge, app: CallingApp): Bridge {
  const { deps, read } = core;
  const { pickers, links, clipboard, sharing } = deps.platform;
  const computer = createAppComputer(core, ask, app);
  const files = createAppFiles(core, ask, app, computer);

  const openApp = async (id: string, intent?: Intent) => {
    const isGone = read().computerApps?.some((one) => one.id === id) === false;
    const found = isGone ? null : await ask.packages.find(id);
    if (found === null) return false;
    if (!app.isInFront()) throw new Refusal('bad_state');
    if (intent !== undefined) ask.appMail.stashIntent(id, intent);
    deps.appViews.getState().open(id, found.record.name);
    return true;
  };

  const answer = createDispatch(core, {
    app,
    computer,
    files,
    data: deps.storage.createAppDataKv(app.id, app.owner),
    recorder: ask.appRecorder,
    pickers,
    links,
    clipboard,
    sharing,
    now: core.clock.wall,
    openApp,
    appLinks: {
      open: (href) => ask.appLinks.openMobileAppLink(href, app.isInFront),
      pending: () => (app.isAllowed() ? ask.appLinks.pendingMobileAppLinks(app.id) : []),
      claim: (id) => ask.appLinks.claimMobileAppLink(app.id, id),
    },
  });
  return { answer, readFile: files.read };
}
