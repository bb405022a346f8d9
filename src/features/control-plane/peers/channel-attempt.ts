// What the steps of one attempt to open a data channel share: for whom it is made, how long it may take, and how far it has come.
import type { RequestBudget } from '../../../../lib/request-budget';
import type { PeerConnection } from '../../../platform/peer-connection/port';
import type { LinkRtcProbe } from '../diagnostics/link-rtc-probe';
import type { StartupMark } from '../runtime/startup-timing';
import type { CloudAccess } from './cloud-access';
import type { SelectedPair } from './selected-pair';

export interface ChannelAttempt {
  readonly access: CloudAccess;
  /** The one that opens the computer in the home network, too. */
  readonly ticket: string;
  /** Names the attempt in every signal. */
  readonly iceId: string;
  /** For all steps together. */
  readonly budget: RequestBudget;
  /** Ends the search for ways between the two ends. It goes on while the channel is in use. */
  readonly searching: AbortSignal;
  readonly probe: LinkRtcProbe;
  readonly mark: (mark: StartupMark) => void;

  stage: 'setup' | 'signal' | 'connect';
  /** Ours to close until a transport has taken it over. */
  connection?: PeerConnection;
  relayAvailable: boolean;
  /** The computer's ways to be reached, each once. */
  readonly remote: Map<string, string>;
  pair?: SelectedPair | null;
}

export function noteRemote({ remote }: Pick<ChannelAttempt, 'remote'>, candidate: string): void {
  remote.set(candidate.split(/\s+/).slice(1, 8).join(' '), candidate);
}
