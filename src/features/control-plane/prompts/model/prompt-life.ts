// The life of a saved prompt. Whoever sends, asks after, shows or lets go of one does what its state says.
//
//   saved ──a request──▶ unclear ──▶ waits ──▶ settled
//     │                     │          │
//     └───────▶ open ◀──────┴──────────┘
//
//   settled  in the conversation, or taken back: the saved copy goes
//   waits    in the computer's queue, which ends with its program: the copy stays
//   unclear  only the computer can tell: it is asked, and nothing is sent
//   open     the computer surely has nothing: it never left, was refused, was never heard of or is lost. The user may send it again; of a
//            first message the text goes back to where it was written
import type { PromptTrace } from '../../sessions/model/projection/canonical-view';
import type { OutboxEntry } from './outbox-entry';

export type PromptState = 'settled' | 'waits' | 'unclear' | 'open';

interface Evidence {
  /** What its session shows. */
  readonly trace: PromptTrace;
  /** The session was read to find this out: a prompt that is not there is nowhere. */
  readonly isFresh?: boolean;
  /** The run of the computer's program that speaks now. */
  readonly run: string | undefined;
}

export function promptState(
  { ack, answeredBy, creationArgs }: Pick<OutboxEntry, 'ack' | 'answeredBy' | 'creationArgs'>,
  { trace, isFresh = false, run }: Evidence,
): PromptState {
  if (trace === 'settled' || trace === 'waits') return trace;
  if (trace === 'lost') return 'open';
  // The program that has answered may still know of it; the next one does not.
  const isForgotten = ack === undefined || (answeredBy !== undefined && run !== undefined && answeredBy !== run);
  if (trace === 'absent' && isFresh && isForgotten) return 'open';
  if (ack !== undefined) return ack.status === 'acceptance_unknown' ? 'unclear' : 'waits';
  return creationArgs === undefined ? 'open' : 'unclear';
}
