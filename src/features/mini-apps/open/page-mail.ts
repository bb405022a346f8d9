// Hands a mini app's page what waits for it, as soon as it may have that.
import type { Core } from '../../control-plane/runtime/core';
import type { Ask } from '../../control-plane/runtime/services';
import type { Letter } from '../model/mail';
import { buildIntentScript, linksScript } from '../page-scripts';
import type { PageDocument } from './page-document';

interface PageMailDeps {
  readonly id: string;
  readonly document: () => PageDocument | undefined;
  /** The document has loaded, is seen, and is known to be the right one. */
  readonly mayHaveMail: () => boolean;
}

const MAIL_MS = 5000;

export function createPageMail({ clock }: Core, ask: Ask<'appMail'>, { id, document, mayHaveMail }: PageMailDeps) {
  /** Calls that wait until mail may be handed over. They come before the page's listeners: a page may have only one of the two. */
  const waiting = new Set<() => void>();
  const wakeAll = () => {
    for (const wake of waiting) wake();
  };
  return {
    deliver() {
      wakeAll();
      const reader = document();
      if (reader === undefined || !mayHaveMail()) return;
      const { number, run } = reader;
      for (const { id: letter, intent } of ask.appMail.takeIntentDeliveries(id, number)) run(buildIntentScript(intent, letter, number));
      run(linksScript);
    },
    /** The page asks for its mail itself. */
    take({ number }: PageDocument): Promise<readonly Letter[]> {
      const isWaiting = () => document()?.number === number && !mayHaveMail();
      const take = () => (document()?.number === number && mayHaveMail() ? ask.appMail.takeIntentDeliveries(id, number) : []);
      if (!isWaiting()) return Promise.resolve(take());
      return new Promise((resolve) => {
        const wake = (isLate = false) => {
          if (isWaiting() && !isLate) return;
          stop();
          waiting.delete(wake);
          resolve(take());
        };
        const stop = clock.schedule(() => {
          wake(true);
        }, MAIL_MS);
        waiting.add(wake);
      });
    },
    /** The document is gone. */
    release({ number }: PageDocument) {
      wakeAll();
      ask.appMail.releaseIntentDeliveries(id, number);
    },
  };
}
