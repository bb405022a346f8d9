// A phone without an app: signs in and asks, one request at a time, for tests and scenarios of the sandbox itself.
import type { World } from './world';

interface HandPhone {
  /** Asks the account service or the server; a path below `/agent/` goes to the chosen computer. Bytes go out as they are. */
  ask(method: string, path: string, body?: unknown): Promise<{ readonly status: number; readonly value: unknown }>;
  /** The events of the chosen computer, as they come. */
  events(query: string, signal: AbortSignal): AsyncGenerator<Readonly<Record<string, unknown>>>;
}

/** Signs the owner of a computer in and chooses it; "lan" reaches it in the home network. */
export async function pickUpPhone(
  world: Pick<World, 'http' | 'settings' | 'account' | 'computer'>,
  computer: string,
  road: 'tunnel' | 'lan' = 'tunnel',
): Promise<HandPhone> {
  const { accountBaseUrl, serverBaseUrl } = world.settings;
  const owner = world.account.people.find(({ id }) => id === world.computer(computer).ownerId);
  let token = '';
  let ticket = '';
  const urlOf = (path: string) =>
    path.startsWith('/agent/')
      ? (ticket === '' ? `${serverBaseUrl}/api/v1/mobile/devices/${computer}` : world.computer(computer).home.origin) + path
      : path.startsWith('/api/v1/mobile/')
        ? serverBaseUrl + path
        : accountBaseUrl + path;
  const send = (method: string, path: string, body?: unknown, signal?: AbortSignal) =>
    world.http.request({
      method,
      url: urlOf(path),
      headers: {
        'content-type': 'application/json',
        'x-orvo-friend-owner': String(owner?.id),
        authorization: `Bearer ${path.startsWith('/agent/') && ticket !== '' ? ticket : token}`,
      },
      ...(body === undefined ? {} : { body: body instanceof Uint8Array ? body : JSON.stringify(body) }),
      ...(signal === undefined ? {} : { signal }),
    });

  const phone: HandPhone = {
    async ask(method, path, body) {
      const reply = await send(method, path, body);
      const text = await reply.text();
      return { status: reply.status, value: text === '' ? undefined : (JSON.parse(text) as unknown) };
    },
    async *events(query, signal) {
      const reply = await send('GET', `/agent/events?${query}`, undefined, signal);
      let rest = '';
      for await (const piece of reply.pieces()) {
        const frames = (rest + new TextDecoder().decode(piece)).split('\n\n');
        rest = frames.pop() ?? '';
        for (const frame of frames) yield JSON.parse(/^data: (.*)$/m.exec(frame)?.[1] ?? '{}') as Record<string, unknown>;
      }
    },
  };
  const { phone: number, password } = owner ?? {};
  const { value } = await phone.ask('POST', '/api/v1/auth/login/password', { phone: number, password });
  token = (value as { readonly access_token: string }).access_token;
  if (road === 'lan')
    ticket = ((await phone.ask('POST', '/agent/auth/lan/ticket', {})).value as { readonly access_token: string }).access_token;
  return phone;
}
