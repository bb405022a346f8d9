import { json, Refusal } from '../wire/reply';

/** The account service's way to say no. */
export function refuse(status: number, error: string, message: string, headers?: Readonly<Record<string, string>>): never {
  throw new Refusal(json({ error, message }, status, headers));
}
