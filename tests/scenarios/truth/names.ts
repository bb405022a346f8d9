// Finds in the code itself what changes something: every method of the clients is called, and tells which request it makes.
import { messageOf } from '../../../lib/coded-error';
import { createManualClock } from '../../../lib/manual-clock';
import { buildOperation, type OperationId } from '../../../shared/agent-contract/operations';
import { relationshipOperations, relationshipRequest } from '../../../shared/friends/friend-commands';
import { createAccountClient } from '../../../src/features/control-plane/clients/account-client';
import { createPcRuntimeClient } from '../../../src/features/control-plane/clients/pc-runtime-client';

/** Has any field, holds nothing, and can be called. */
const anything: unknown = new Proxy(() => anything, {
  get(_, name) {
    if (name === Symbol.toPrimitive || name === 'toString') return () => 'x';
    if (name === Symbol.iterator) return [][Symbol.iterator];
    return name === 'then' ? undefined : anything;
  },
  apply: () => anything,
});

async function writesOf(client: object, address: unknown, asked: Set<string>): Promise<readonly string[]> {
  const found: string[] = [];
  for (const [name, method] of Object.entries(client as Readonly<Record<string, (...args: readonly unknown[]) => unknown>>)) {
    asked.clear();
    for (const given of [anything, 'x'])
      // What it makes of the answer is its own affair.
      await Promise.resolve()
        .then(() => method(address, 'token', given, given, given, given))
        .catch(() => undefined);
    if ([...asked].some((verb) => verb !== 'GET')) found.push(name);
  }
  return found;
}

const UUID = '0b7c1a52-9d3e-4f60-8a21-6c5d4e3f2a1b';
const sample: Readonly<Record<string, unknown>> = {
  purpose: 'friend.share.code',
  target: UUID,
  id: UUID,
  x: 1,
  humanProof: UUID,
  phone: '13800138001',
  peer: '1',
  name: 'x',
  invite: 'A'.repeat(43),
  through: 'a.b.c',
  device: 'x',
  to: '1',
  text: 'x',
  request: 'x',
  conversation: 'person:1',
  throughSeq: 0,
};

/** The friend commands that the account service takes as a change. */
const friendChanges = () =>
  Object.entries(relationshipOperations).flatMap(([operation, names]) => {
    const params = Object.fromEntries(names.filter((name) => name in sample).map((name) => [name, sample[name]]));
    try {
      return relationshipRequest({ operation, params }).method === 'GET' ? [] : [operation];
    } catch (error) {
      // The computer alone can do it.
      if (messageOf(error) === 'local_device_operation_required') return [];
      throw error;
    }
  });

/** The methods that send anything else than a question, and the friend commands that do. */
export async function changingCalls(): Promise<readonly string[]> {
  const asked = new Set<string>();
  const note = (_address: unknown, _path: unknown, { method = 'GET' }: { readonly method?: string | undefined } = {}) => {
    asked.add(method);
    return Promise.resolve({});
  };
  const engine = {
    request: note,
    operationRequest(_config: unknown, id: OperationId, params: never) {
      asked.add(buildOperation(id, params).method);
      return Promise.resolve({});
    },
  };
  const computer = createPcRuntimeClient({
    engine,
    clock: createManualClock(),
    random: () => 0.5,
    transports: { getWebRtcTransport: () => null },
    currentReadEpoch: () => ({ id: 1, signal: new AbortController().signal }),
    digest: async () => '',
  } as unknown as Parameters<typeof createPcRuntimeClient>[0]);
  return [
    ...(await writesOf(computer, { serverBaseUrl: 'https://x.test', deviceId: 'x', workspacePath: '/x' }, asked)),
    ...(await writesOf(createAccountClient(note), 'https://x.test', asked)),
    ...friendChanges(),
  ];
}
