// The road over the network that phone and computer are both in: the computer answers there, and takes the phone's ticket.
import { messageOf } from '../../../../../lib/coded-error';
import { TICKET_REFUSED } from '../../peers/model/signal-reply';
import type { Core } from '../../runtime/core';
import type { Ask } from '../../runtime/services';
import { isHomeAddress } from '../model/is-home-address';
import type { LanRoad } from '../model/judge-road';
import { createCloudAccess } from './cloud-access';
import type { Search } from './race';
import type { Recognise } from './recognise';

export function createLanRoad(
  core: Pick<Core, 'calls' | 'read' | 'deps'>,
  ask: Ask<'phone', 'transportDiagnostics'>,
  recognise: Recognise,
) {
  const { calls, deps } = core;
  const { telemetry } = deps.diagnostics;
  const accessOf = createCloudAccess(core, ask);

  return async (search: Search): Promise<LanRoad | null> => {
    const { config, token, budget, signal, take } = search;
    const { pcBaseUrl: lanBaseUrl } = config;
    const { networkRevision } = core.read();
    let end: ReturnType<typeof telemetry.startLinkRoute> | undefined;
    const fail = (code: 'pc_unavailable' | 'ticket' | 'other') => {
      end?.(signal.aborted ? 'superseded' : 'fail', code);
      return null;
    };
    try {
      if (!isHomeAddress(lanBaseUrl) || !take(await deps.storage.loadLanDirectEnabled())) return null;
      end = telemetry.startLinkRoute('lan');
      ask.later.transportDiagnostics.bump('lanTry');
      const access = take(await accessOf(search));
      const probe = async () => {
        const answers = await calls.probeLanEngine(lanBaseUrl, signal, budget);
        if (answers) telemetry.markLinkSeg('lan_probe');
        return answers;
      };
      // A ticket is worth having even when the computer is not here: it opens a direct line, too.
      const [isHere, ticket] = await Promise.all([probe(), deps.lanTickets.fetchLanTicket(access, signal, budget)]);
      if (ticket !== null) telemetry.markLinkSeg('ticket');
      // Whoever answers in another network gets no ticket.
      if (!isHere || core.read().networkRevision !== networkRevision) return fail('pc_unavailable');
      if (ticket === null || signal.aborted) return fail('ticket');
      const isOurs = ({ ticket: lanTicket }: typeof ticket) => recognise({ lanBaseUrl, lanTicket, config, token, budget });
      let valid = ticket;
      const isKnown = await isOurs(ticket).catch(async (error: unknown) => {
        if (messageOf(error) !== TICKET_REFUSED) throw error;
        // Kept from an earlier run of the computer's program, which has forgotten it.
        deps.lanTickets.refused(ticket.ticket);
        valid = take(await deps.lanTickets.fetchLanTicket(access, signal, budget)) ?? ticket;
        return isOurs(valid);
      });
      if (!take(isKnown)) return fail('pc_unavailable');
      end('ok');
      return { kind: 'lan', lanBaseUrl, lanTicket: valid.ticket, lanTicketExpiresAtMs: valid.expiresAtMs };
    } catch {
      return fail('other');
    }
  };
}
