// The page's line to the phone: questions, each with one answer, and reports that nobody answers. Until the phone listens, both wait
// in their order.
import { fieldsOf, isText, type JsonRecord, parseJson } from '../../../../lib/json';
import { facts } from './facts';

/** The phone's answer, or why there is none. */
export interface BridgeReply extends JsonRecord {
  readonly ok: boolean;
}

const MOST_WAITING = 64;
const LISTENS_MS = 4000;
const USUAL_MS = 30_000;
const PICKING_MS = 600_000;
const limits: JsonRecord = {
  pickImage: PICKING_MS,
  pickFile: PICKING_MS,
  saveAndShare: PICKING_MS,
  fileShare: PICKING_MS,
  filePut: PICKING_MS,
  recordStop: 7_200_000,
};

/** Tells the answers for this load of the page from those for an earlier one. */
export const documentId = `${Date.now().toString(36)}-${Math.random().toString(36).slice(2)}`;

const post = facts.__orvoPostToPhone;
const waiting = new Map<number, (reply: BridgeReply) => void>();
let lastQuestion = 0;
let outbox: string[] | null = [];

const refusal = (code: string, error?: string): BridgeReply => ({ ok: false, code, ...(error === undefined ? {} : { error }) });

function send(text: string): void {
  if (outbox !== null) outbox.push(text);
  else if (post !== undefined) post(text);
}

/** Never fails but for params that no JSON can hold, and asks once. */
export function ask(method: string, params: object = {}): Promise<BridgeReply> {
  if (waiting.size >= MOST_WAITING) return Promise.resolve(refusal('rpc_busy', '应用请求过多，请稍后重试'));
  if (post === undefined) return Promise.resolve(refusal('not_available_on_mobile'));
  return new Promise((resolve) => {
    const id = lastQuestion + 1;
    const text = JSON.stringify({ __orvoMobile: true, id, documentId, method, params });
    lastQuestion = id;
    const settle = (reply: BridgeReply) => {
      clearTimeout(timer);
      waiting.delete(id);
      resolve(reply);
    };
    const timer = setTimeout(
      () => {
        settle(refusal('rpc_timeout', '请求等待超时，操作结果需重新确认'));
      },
      Number(limits[method] ?? USUAL_MS),
    );
    waiting.set(id, settle);
    send(text);
  });
}

export function tell(method: string, params: object = {}): void {
  send(JSON.stringify({ __orvoMobile: true, method, params }));
}

export function respond(id: number, json: string, document?: string): void {
  if (document !== undefined && document !== documentId) return;
  const settle = waiting.get(id);
  if (settle === undefined) return;
  const reply = parseJson(json);
  settle(reply === undefined ? refusal('rpc_bad_payload') : (fieldsOf(reply) as BridgeReply));
}

/** The phone listens now. */
export function open(): void {
  const texts = outbox;
  if (texts === null) return;
  outbox = null;
  texts.forEach(send);
  window.dispatchEvent(new Event('orvo.bridge.ready'));
}
setTimeout(open, LISTENS_MS);

export function listening(): Promise<void> {
  if (outbox === null || post === undefined) return Promise.resolve();
  return new Promise((resolve) => {
    window.addEventListener(
      'orvo.bridge.ready',
      () => {
        resolve();
      },
      { once: true },
    );
  });
}

/** The reply as the error that a page catches. */
export function failureOf({ error, code }: BridgeReply, fallback: string): Error {
  const name = isText(code) && code !== '' ? code : fallback;
  return Object.assign(new Error(isText(error) && error !== '' ? error : name), { code: name });
}
