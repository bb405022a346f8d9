// Plays one thing that people do under each trouble, and compares what they read with what has become of it.
import type { FaultRule } from '../../../sandbox/wire/faults';
import { troubles as named } from '../../../sandbox/wire/troubles';
import { failureText } from '../../../src/features/control-plane/core/failure-text';
import { connectedPhone } from '../../whole-phone';

export type Home = Awaited<ReturnType<typeof connectedPhone>>;

export interface Play<Prepared = void> {
  /** Beside the name, where one call does several things. */
  readonly note?: string;
  /** The request that carries it. */
  readonly request: Pick<FaultRule, 'door' | 'method' | 'path'>;
  /** What has to be there before. */
  readonly prepare?: (home: Home) => Promise<Prepared>;
  /** Does it as the pages do. Answers the words that the user reads, unless all went well. */
  readonly act: (home: Home, prepared: Prepared) => Promise<string | null>;
  readonly isDone: (home: Home, prepared: Prepared) => Promise<boolean> | boolean;
  /** Nobody can see whether it was done. */
  readonly isUnseen?: boolean;
}

/** Keeps what is prepared and who takes it in step. */
export const play = <Prepared = void>(one: Play<Prepared>): Play => one as unknown as Play;

const lost = { instead: { status: 502, body: 'bad gateway' } };
export const troubles = {
  late: { replyMs: 7000 },
  lost,
  /** The line of events has fallen silent before: whoever looks has to ask. */
  'lost, no events': lost,
  /** It is done, and nobody can read that in the answer. */
  'no body': { instead: { status: 204 } },
  'empty body': { instead: { status: 200, body: '' } },
  "somebody's page": { instead: { status: 200, body: '<!doctype html><h1>Please sign in</h1>' } },
  'an empty record': { instead: { status: 200, body: '{}' } },
  refused: { answer: { status: 503, body: '' } },
} as const satisfies Readonly<Record<string, Partial<FaultRule>>>;
export type Trouble = keyof typeof troubles;

/** What somebody reads whose page tells failures in this way. */
export const told = (work: Promise<unknown>, words: (error: unknown) => string = (error) => failureText(error, '失败')) =>
  work.then(() => null, words);

type Claim = 'done' | 'failed' | 'not known';

function claimOf(words: string | null): Claim {
  if (words === null) return 'done';
  return /没有收到|No answer/.test(words) && !/失败/.test(words) ? 'not known' : 'failed';
}

export interface Verdict {
  readonly isTrue: boolean;
  readonly words: string | null;
  readonly claim: Claim;
  readonly isDone: boolean;
}

export async function judge({ request, prepare, act, isDone, isUnseen = false }: Play, trouble: Trouble): Promise<Verdict> {
  const home = await connectedPhone();
  const { phone, world, clock } = home;
  try {
    const prepared = await prepare?.(home);
    if (trouble === 'lost, no events') {
      const speak = world.faults.add(named.muteEvents(2));
      world.lines.break();
      await clock.advance(1500);
      speak();
    }
    const heal = world.faults.add({ ...request, ...troubles[trouble], times: 1 });
    const words = await phone.answer(act(home, prepared));
    if (world.faults.list().length > 0) throw new Error(`no request to ${request.path} was made`);
    heal();
    const isTaken = world.log.find(request).some(({ status }) => status !== null && status < 300);
    if (trouble === 'late' && !isTaken) throw new Error(`what was asked of ${request.path} is refused anyway`);
    // What was still on its way has arrived, or never will.
    await clock.advance(10_000);
    const done = await isDone(home, prepared);
    const claim = claimOf(words);
    // Where somebody could look, "not known" is no answer.
    const isTrue = claim === 'not known' ? isUnseen : (claim === 'done') === done;
    return { isTrue, words, claim, isDone: done };
  } finally {
    phone.host.dispose();
  }
}
