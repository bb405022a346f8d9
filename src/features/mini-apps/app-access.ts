// Asks anew whenever it matters whether the user may open an app. The newest answer counts.
import { present } from '../../../lib/json';
import type { ExtItem } from '../control-plane/clients/model/mini-app-records';
import { failureText } from '../control-plane/core/failure-text';
import type { Core } from '../control-plane/runtime/core';
import { askAccess } from './ask-access';
import type { Access } from './model/app-screen';

interface AppAccessDeps {
  readonly id: string;
  /** What the computer or the package says of the app; of one that the phone has never had it takes a moment. */
  readonly meet: () => Promise<ExtItem | null>;
  /** What the market said last. */
  readonly visibility: () => ExtItem['visibility'];
  readonly onListed: (visibility: 'public' | 'private') => void;
  readonly tell: (access: Access) => void;
}

export function createAppAccess(core: Core, { id, meet, visibility, onListed, tell }: AppAccessDeps) {
  let question = new AbortController();
  return {
    async check(): Promise<void> {
      question.abort();
      const own = new AbortController();
      question = own;
      const { signal } = own;
      tell({ status: 'asking' });
      const { source, stage, visibility: said } = (await meet()) ?? {};
      const told = [visibility(), said];
      const known = told.includes('private') ? 'private' : told.find((one) => one !== undefined);
      const noteListed = (listed: 'public' | 'private') => {
        if (!signal.aborted) onListed(listed);
      };
      try {
        const found = await askAccess(core, { id, ...present({ source, stage }), visibility: known }, noteListed, signal);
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
