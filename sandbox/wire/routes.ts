// A service as a table: "GET /computers/:id" and what to answer. The first row that fits is taken.
import { fieldsOf, parseJson, textOr, type JsonRecord } from '../../lib/json';
import type { Peer, PeerReply, PeerRequest } from './peer';
import { json, Refusal } from './reply';

export interface Call extends PeerRequest {
  /** The parts of the path that the row names, decoded. */
  readonly params: Readonly<Record<string, string>>;
  /** The JSON object in the body; anything else reads as an empty one. */
  readonly input: Readonly<Record<string, unknown>>;
  /** A text of the input, or of the query for a request without a body; "" when it is no text. */
  text(name: string): string;
}

export type Handler = (call: Call) => PeerReply | Promise<PeerReply>;

export function routes(table: Readonly<Record<string, Handler>>): Peer {
  const rows = Object.entries(table).map(([title, handler]) => {
    const [method = '', path = ''] = title.split(' ');
    const names: string[] = [];
    const pattern = path.replace(/:(\w+)(\*?)/g, (_, name: string, rest: string) => {
      names.push(name);
      return rest === '' ? '([^/]+)' : '(.+)';
    });
    return { method, names, pattern: new RegExp(`^${pattern}$`), handler };
  });
  return async (request) => {
    for (const { method, names, pattern, handler } of rows) {
      const found = method === request.method ? pattern.exec(request.url.pathname) : null;
      if (found === null) continue;
      const params = Object.fromEntries(names.map((name, at) => [name, decodeURIComponent(found[at + 1] ?? '')]));
      let read: JsonRecord | undefined;
      const call: Call = {
        ...request,
        params,
        // Files are not read as text.
        get input() {
          return (read ??= fieldsOf(parseJson(new TextDecoder().decode(request.body))));
        },
        text(name) {
          const value = request.method === 'GET' || request.method === 'DELETE' ? request.url.searchParams.get(name) : undefined;
          return value ?? textOr(call.input[name], '');
        },
      };
      try {
        return await handler(call);
      } catch (error) {
        if (error instanceof Refusal) return error.reply;
        throw error;
      }
    }
    return json({ error: 'not_found', message: `${request.method} ${request.url.pathname}` }, 404);
  };
}
