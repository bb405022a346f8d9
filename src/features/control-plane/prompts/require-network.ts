import { tellUser } from '../../../../lib/coded-error';
import type { Core } from '../runtime/core';
import type { Ask } from '../runtime/services';
import type { IntentCapture } from './intent-scope';
import { promptTexts } from './texts';

/** Nothing is to leave a phone without a network. One that goes from a network to the next is without for a moment only. */
export const createRequireNetwork =
  ({ read }: Pick<Core, 'read'>, ask: Pick<Ask<'reach'>, 'reach'>) =>
  async ({ budget }: Pick<IntentCapture, 'budget'>): Promise<void> => {
    const hasNone = () => read().networkType === 'none';
    if (hasNone()) await ask.reach.computer(budget.signal);
    if (hasNone()) throw tellUser(promptTexts.offline);
  };
