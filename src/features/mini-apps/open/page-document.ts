// What passes between a mini app's page and the phone.
import { fieldsOf, isNumber, isRecord, isText, type JsonRecord, parseJson } from '../../../../lib/json';

/** One load of a page: from its request for `boot.js` to the next one. */
export interface PageDocument {
  /** Never used twice. */
  readonly number: number;
  /** Runs in this document; once another one has come, nowhere. */
  run(script: string): void;
}

/** What a page says. With an id it wants an answer. */
export interface BridgeEnvelope {
  readonly method: string;
  readonly params: JsonRecord;
  readonly id?: number;
  readonly documentId?: string;
}

/** Null for anything else that a page may send. */
export function readPageCall(text: string): BridgeEnvelope | null {
  const { __orvoMobile, method, params, id, documentId } = fieldsOf(parseJson(text));
  if (__orvoMobile !== true || !isText(method)) return null;
  return {
    method,
    params: isRecord(params) ? params : {},
    ...(isNumber(id) ? { id } : {}),
    ...(isText(documentId) && documentId !== '' ? { documentId } : {}),
  };
}
