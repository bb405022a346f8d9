import type { PeerReply } from './peer';

/** A JSON answer; nothing at all is 204. */
export function json(value?: unknown, status = 200, headers: Readonly<Record<string, string>> = {}): PeerReply {
  if (value === undefined) return { status: 204, headers };
  return { status, headers: { 'content-type': 'application/json; charset=utf-8', ...headers }, body: JSON.stringify(value) };
}

/** Thrown by a handler that cannot do what it is asked: the reply says why. */
export class Refusal extends Error {
  readonly reply: PeerReply;

  constructor(reply: PeerReply) {
    super(`refused with ${reply.status}`);
    this.reply = reply;
  }
}
