// What people look up and change on their computer from here: timers, usage, energy; and what it does for them: speech written down.
import { fieldsOf, listOf, textOr } from '../../../../lib/json';
import type { Computer } from '../clients/computer';
import type { Core } from '../runtime/core';
import type { Ask } from '../runtime/services';

export function createComputerSettings(_core: Core, ask: Ask<'computer'>) {
  const read: Computer['read'] = (question) => ask.computer.read(question);
  return {
    listTimers: () => read((calls) => calls.listTimers()),
    async getTimerDetail(timerId: string) {
      const { timer = null, runs } = fieldsOf(await read((calls) => calls.getTimerDetail(timerId)));
      return { timer, runs: listOf(runs) };
    },
    async getPcPowerMode() {
      const { mode, supported } = fieldsOf(await read((calls) => calls.getPowerMode()));
      return { mode: mode === 'never_on_ac' ? mode : 'default', supported: supported === true } as const;
    },
    getAgentUsageStats: (range: string) => read((calls) => calls.getAgentUsageStats(range)),
    /** Brings the computer's own records up to date. What they say is read anew, whatever becomes of it. */
    syncAgentUsageNow: () => ask.computer.send((calls) => calls.syncAgentUsageNow()),
    /** What was said in a recording. */
    async writeDown(speech: Uint8Array, contentType: string): Promise<string> {
      return textOr(fieldsOf(await ask.computer.send((calls) => calls.asr(speech, contentType)))['text'], '');
    },
    /** For those who look after the computer. Nobody here can see whether it has arrived. */
    handOverDiagnostics: (text: string) => ask.computer.write((calls) => calls.sendMobileDiag(text), undefined),
    /** From about now both ends count; if not, the comparison shows it. */
    resetEgressCount: () => ask.computer.send((calls) => calls.resetSseEgress()),
    exportSessionHtml: (sessionId: string) => read((calls) => calls.exportSessionHtml(sessionId)),
    async setPcPowerMode(mode: 'default' | 'never_on_ac'): Promise<void> {
      const find = async () => fieldsOf(await read((calls) => calls.getPowerMode()))['mode'] === mode || undefined;
      await ask.computer.write<unknown>((calls) => calls.setPowerMode(mode), find);
    },
  };
}
