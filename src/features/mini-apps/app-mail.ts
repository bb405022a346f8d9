// What waits for the pages of mini apps, 60 seconds at most.
import { fieldsOf, isName, isRecord, type JsonRecord } from '../../../lib/json';
import type { Core } from '../control-plane/runtime/core';
import type { Ask } from '../control-plane/runtime/services';
import { acknowledged, freshMail, type Intent, type Letter, type Mail, released, takenBy, withLetter } from './model/mail';

interface AppMail {
  /** The app's page gets it once it is in front. */
  stashIntent(appId: string, intent: Intent): void;
  /** What no other document has: it is this one's now. */
  takeIntentDeliveries(appId: string, document: number): readonly Letter[];
  acknowledgeIntents(appId: string, ids: readonly unknown[], document: number): void;
  /** The document is gone: what it did not acknowledge waits again. */
  releaseIntentDeliveries(appId: string, document: number): void;
  /** The app has the computer open something, which brings another app to the front. That counts only while this one is there. */
  noteOpening(appId: string): void;
  /** An event of the computer that is meant for the apps. */
  handleCrossAppFanIn(type: string, data: JsonRecord): void;
}

/** By then the computer has answered. */
const OPENING_MS = 6000;
const MOST_OPENINGS = 256;

export function createAppMail({ clock, deps: { appViews }, log, own }: Core, ask: Ask<never, 'openApps'>): AppMail {
  const boxes = new Map<string, Mail>();
  let count = 0;
  let openings: readonly { readonly by: string; readonly at: number }[] = [];

  own(
    appViews.subscribe((pool, previous) => {
      if (pool.generation !== previous.generation) boxes.clear();
    }),
  );

  const dropped = (appId: string, before: Mail, after: Mail, why: string) => {
    const lost = before.filter((letter) => !after.includes(letter)).map(({ intent }) => intent.type);
    if (lost.length > 0) log('app', `${appId} intent ${why}已丢弃 ${lost.length} 件（${lost.join(',')}）`, false);
  };
  const fresh = (appId: string): Mail => {
    const mail = boxes.get(appId) ?? [];
    const left = freshMail(mail, clock.wall());
    dropped(appId, mail, left, '超时未确认');
    return left;
  };
  const keep = (appId: string, mail: Mail) => {
    if (mail.length === 0) boxes.delete(appId);
    else boxes.set(appId, mail);
  };

  const focus = (appId: string) => {
    const [opening, ...others] = openings.filter(({ at }) => clock.monotonic() - at < OPENING_MS);
    openings = others;
    const { activeId, open } = appViews.getState();
    if (opening === undefined || opening.by === activeId) open(appId);
  };

  const mail: AppMail = {
    stashIntent(appId, intent) {
      if (appId === '' || intent.type === '') return;
      const now = clock.wall();
      const before = fresh(appId);
      const after = withLetter(before, { id: `${now.toString(36)}-${++count}`, intent }, now);
      dropped(appId, before, after, '超出队列上限');
      keep(appId, after);
      ask.later.openApps.mailCame(appId);
    },
    takeIntentDeliveries(appId, document) {
      const before = fresh(appId);
      keep(appId, takenBy(before, document));
      return before.filter((letter) => letter.takenBy === null);
    },
    acknowledgeIntents(appId, ids, document) {
      keep(appId, acknowledged(boxes.get(appId) ?? [], ids, document));
    },
    releaseIntentDeliveries(appId, document) {
      const before = boxes.get(appId) ?? [];
      keep(appId, released(before, document));
      if (before.some((letter) => letter.takenBy === document)) ask.later.openApps.mailCame(appId);
    },
    noteOpening(appId) {
      openings = [...openings, { by: appId, at: clock.monotonic() }].slice(-MOST_OPENINGS);
    },
    handleCrossAppFanIn(type, data) {
      const { pluginId, intent, payload } = fieldsOf(data);
      if (!isName(pluginId)) return;
      if (type === 'ext.intent.received' && isName(intent))
        mail.stashIntent(pluginId, { type: intent, ...(isRecord(payload) ? { payload } : {}) });
      if (type === 'ext.ui.focus') focus(pluginId);
    },
  };
  return mail;
}
