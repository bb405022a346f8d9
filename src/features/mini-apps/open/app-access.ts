// Asks anew whenever it matters whether the user may open an app. The newest answer counts.
import { present } from '../../../../lib/json';
import type { ExtItem } from '../../control-plane/clients/model/mini-app-records';
import { failureText } from '../../control-plane/core/failure-text';
import type { Core } from '../../control-plane/runtime/core';
import type { AppAccessState } from '../model/app-screen';
import { checkMobileAppAccess, isForAll } from './check-mobile-app-access';

interface AppAccessDeps {
  readonly id: string;
  /** What the computer or the package says of the app, as far as it is known now. */
  readonly about: () => ExtItem | null;
  /** The same; of an app that the phone has never had it takes a moment. */
  readonly meet: () => Promise<ExtItem | null>;
  /** What the market said last. */
  readonly visibility: () => ExtItem['visibility'];
  readonly onListed: (visibility: 'public' | 'private') => void;
  readonly tell: (access: AppAccessState) => void;
}

export function createAppAccess(core: Core, { id, about, meet, visibility, onListed, tell }: AppAccessDeps) {
  let question = new AbortController();
  const whatIsKnown = (app: ExtItem | null) => {
    const { source, stage, visibility: said } = app ?? {};
    const told = [visibility(), said];
    const listed = told.includes('private') ? 'private' : told.find((one) => one !== undefined);
    return { id, ...present({ source, stage }), visibility: listed };
  };
  return {
    async check(): Promise<void> {
      question.abort();
      const own = new AbortController();
      question = own;
      const { signal } = own;
      const here = about();
      if (here !== null && isForAll(whatIsKnown(here))) {
        tell({ status: 'allowed', visibility: 'public' });
        return;
      }
      tell({ status: 'asking' });
      const known = whatIsKnown(await meet());
      const noteListed = (listed: 'public' | 'private') => {
        if (!signal.aborted) onListed(listed);
      };
      try {
        const found = await checkMobileAppAccess(core, known, noteListed, signal);
        if (!signal.aborted) tell({ status: 'allowed', visibility: found });
      } catch (error) {
        if (!signal.aborted) tell({ status: 'refused', why: failureText(error, '无法确认应用权限，请联网后重试') });
      }
    },
    stop() {
      question.abort();
    },
  };
}
