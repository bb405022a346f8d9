// Opens computers to friends. A friend who has asked for one is told that it is open, even if the user has moved on, the app has ended or
// the connection was lost meanwhile.
//
//   kept, unsure ──the computer has opened it──▶ kept, granted ──the friend has heard──▶ heard
//     └──it refuses, or the share is not there──▶ gone
//
// Meanwhile the request cannot be answered: a refusal would not be true any more.
import { codedError } from '../../../lib/coded-error';
import { createListeners } from '../../../lib/listeners';
import { createSerialQueue } from '../../../lib/serial-queue';
import { isRefusal, writeOrFind } from '../../../lib/write-or-find';
import { encodeShareResultCard } from '../../../shared/friends/share-card';
import { startOwnerJob, type OwnerJob } from '../control-plane/account/owner-job';
import { isInReach } from '../control-plane/connection/model/how-connected';
import { deviceChoiceOwner } from '../control-plane/core/owner-keys';
import { identityOf } from '../control-plane/core/snapshot-owner';
import type { Core } from '../control-plane/runtime/core';
import type { Ask } from '../control-plane/runtime/services';
import type { ShareGrant } from '../control-plane/storage/share-grants';
import { makeKey } from './make-key';
import { writeOfRequest } from './own-letters';
import { computersOf, openedSince, sharesInForce } from './read-computers';

export interface NewShare {
  /** What the computer has begun, and waits for. */
  readonly id: string;
  readonly person: string;
  readonly phone: string;
  readonly password: string;
  /** What the friend has asked for it with, if they have. */
  readonly request: string | undefined;
}

/** What has become of a request, as far as this phone knows. */
type GrantState = 'unsure' | 'granted' | 'heard';
export type GrantStates = ReadonlyMap<string, GrantState>;

interface Grants {
  /** Answers the computers that are open to the friend now, as the computer that was asked has decided. */
  openComputer(share: NewShare): Promise<readonly string[]>;
  /** Of friends' requests that were granted from this phone. */
  grantStates(): GrantStates;
  subscribeGrantStates(listener: () => void): () => void;
}

const FIRST_MS = 2000;
const LONGEST_MS = 300_000;

const nothing: GrantStates = new Map();

export function createGrants(core: Core, ask: Ask<'letters' | 'link'>): Grants {
  const { clock, deps, read, subscribe } = core;
  const { storage, platform } = deps;
  const changed = createListeners<void>();
  /** No computer says whose a share is. So each opening is over, and what came of it is known, before the next one begins. */
  const turns = createSerialQueue();
  let shown = { owner: '', states: nothing };
  let failures = 0;

  const ownerNow = () => deviceChoiceOwner(identityOf(read()));
  const show = (owner: string, request: string, state: GrantState | null) => {
    if (owner !== ownerNow()) return;
    const states = new Map(shown.owner === owner ? shown.states : nothing);
    if (state === null) states.delete(request);
    else states.set(request, state);
    shown = { owner, states };
    changed.tell();
  };
  /** `next` takes the place of what was kept of the request; null ends that. */
  const keep = async (owner: string, request: string, next: ShareGrant | null, state = next && stateOf(next)) => {
    await storage.takeGrantsTurn(async () => {
      const others = (await storage.loadShareGrants(owner)).filter((grant) => grant.request !== request);
      await storage.saveShareGrants(owner, next === null ? others : [...others, next]);
    });
    show(owner, request, state);
  };

  const readMe = () => ask.letters.askBridge('chat/me');
  /** As the computer says, when it is the one that was asked; null when it has opened nothing. */
  const settle = (grant: ShareGrant, me: unknown): ShareGrant | null => {
    const isAsked = computersOf(me, clock.wall()).some(({ deviceId, local }) => local && grant.computers.includes(deviceId));
    if (grant.before === null || !isAsked) return grant;
    const computers = openedSince(grant.before, me, clock.wall()).filter((computer) => grant.computers.includes(computer));
    return computers.length === 0 ? null : { ...grant, computers, before: null };
  };
  /** Answers who may be told now. */
  const settleAll = async ({ owner, take }: OwnerJob, me: unknown): Promise<readonly ShareGrant[]> => {
    const granted: ShareGrant[] = [];
    for (const grant of take(await storage.loadShareGrants(owner))) {
      const settled = settle(grant, me);
      if (settled !== grant) take(await keep(owner, grant.request, settled));
      if (settled?.before === null) granted.push(settled);
    }
    return granted;
  };
  const tell = async ({ request, person, key, computers }: ShareGrant, me: unknown) => {
    const devices = computersOf(me, clock.wall()).flatMap(({ deviceId, name }) => (computers.includes(deviceId) ? [name] : []));
    const text = encodeShareResultCard({ id: request, state: 'approved', devices });
    try {
      await writeOfRequest(ask.letters.bridgeCommand, { to: person, text, idempotencyKey: key });
    } catch (error) {
      // They may be no friend any more: then they are not told.
      if (!isRefusal(error)) throw error;
    }
  };

  const tellAll = async () => {
    const job = startOwnerJob(core);
    if (job === null || !isInReach(read())) return;
    const { owner, take } = job;
    const grants = take(await storage.loadShareGrants(owner));
    if (grants.length === 0) return;
    for (const grant of grants) show(owner, grant.request, stateOf(grant));
    const me = take(await readMe());
    const tellOne = async (grant: ShareGrant) => {
      take(await tell(grant, me));
      take(await keep(owner, grant.request, null, 'heard'));
    };
    const failure = (await Promise.allSettled((await settleAll(job, me)).map(tellOne))).find(({ status }) => status === 'rejected');
    if (failure !== undefined) throw new Error('somebody has not heard yet', { cause: failure });
  };
  const tellSoon = () =>
    turns.run(async () => {
      try {
        await tellAll();
        failures = 0;
      } catch {
        ask.link.scheduleOwned(() => void tellSoon(), Math.min(LONGEST_MS, FIRST_MS * 2 ** failures++));
      }
    });
  subscribe((state, previous) => {
    if (isInReach(state) && (!isInReach(previous) || state.accountUser?.id !== previous.accountUser?.id)) void tellSoon();
  });

  const open = async ({ id, person, phone, password, request }: NewShare): Promise<readonly string[]> => {
    const job = startOwnerJob(core);
    if (job === null) throw codedError('not_logged_in');
    const { owner, take } = job;
    const me = take(await readMe());
    // It may have been opened by a press whose answer was lost.
    const granted = (await settleAll(job, me)).find((grant) => grant.request === request);
    if (granted !== undefined) return granted.computers;

    const before = sharesInForce(me, clock.wall());
    const openedNow = async () => openedSince(before, take(await readMe()), clock.wall());
    const finish = () =>
      writeOrFind({
        async write() {
          await ask.letters.askBridge('chat/share/client/finish', { id, method: 'password', phone, password });
          return openedNow().catch(() => []);
        },
        async find() {
          const opened = await openedNow();
          return opened.length === 0 ? undefined : opened;
        },
      });
    if (request === undefined) return finish();

    const computers = computersOf(me, clock.wall()).flatMap(({ deviceId, local }) => (local ? [deviceId] : []));
    const grant = { request, person, key: makeKey('mob-res', platform), computers, before };
    await keep(owner, request, grant);
    try {
      const opened = await finish();
      // What cannot be written down now is what the computer says later.
      await keep(owner, request, { ...grant, before: null, ...(opened.length > 0 && { computers: opened }) }).catch(() => undefined);
      return opened;
    } catch (error) {
      if (isRefusal(error)) await keep(owner, request, null).catch(() => undefined);
      throw error;
    }
  };

  return {
    async openComputer(share) {
      try {
        return await turns.run(() => open(share));
      } finally {
        void tellSoon();
      }
    },
    grantStates: () => (shown.owner === ownerNow() ? shown.states : nothing),
    subscribeGrantStates: changed.add,
  };
}

const stateOf = ({ before }: ShareGrant): GrantState => (before === null ? 'granted' : 'unsure');
