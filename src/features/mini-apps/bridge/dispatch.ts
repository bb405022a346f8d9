// Answers the calls of a mini app's page, all in the same way: is the app still there, is the call known, has the app declared what
// it needs, is the question right, and then one service answers. Who may speak at all is decided before (`open/app-page.ts`).
import type { JsonRecord } from '../../../../lib/json';
import type { Core } from '../../control-plane/runtime/core';
import { bridgeCalls } from '../later-scripts';
import type { BridgeEnvelope, PageDocument } from '../open/page-document';
import { written } from '../page-scripts';
import type { AnyCall, BridgeHost } from './calls';
import { failureReply, Refusal } from './refusal';

/** In characters of JSON: more at once would be too much for a phone's script engine. */
const MAX_RPC_RESULT_BYTES = 2_097_152;
const tooLarge = '单次回包超 2MB——手机 JS 无法承受。大字段请改走资产通道(PC 侧 stage 后页面用 AppAPI.assetUrl 流式加载),列表请分页。';

/**
 * The app's own script in a page asks at most 64 things at once, and a page that begins anew may leave some behind. Whatever exceeds this
 * came past that script: it would only keep phone and computer from their work, and gets no answer.
 */
const MOST_AT_ONCE = 256;

/** A large answer becomes text once only, and is measured then. */
function textOfAnswer(fields: JsonRecord): string {
  const texts = Object.entries(fields).map(([name, value]) => [name, JSON.stringify(value) as string | undefined] as const);
  if (texts.some(([, text = '']) => text.length > MAX_RPC_RESULT_BYTES)) throw new Refusal('payload_too_large', tooLarge);
  return `{${['"ok":true', ...texts.flatMap(([name, text]) => (text === undefined ? [] : `${JSON.stringify(name)}:${text}`))].join()}}`;
}

export function createDispatch(
  { deps }: Pick<Core, 'deps'>,
  who: BridgeHost,
): (call: BridgeEnvelope, document: PageDocument) => Promise<void> {
  const { app } = who;
  let underWay = 0;

  const answer = async (call: BridgeEnvelope, document: PageDocument): Promise<string> => {
    const { method, params } = call;
    let row: AnyCall | undefined;
    try {
      const job = app.working();
      const { calls } = await bridgeCalls.load();
      row = calls.get(method);
      if (row === undefined) {
        deps.warn(`OrvoMobile RPC ${method} 不在 v1 桥面（plugin=${app.id}）`);
        throw new Refusal('not_available_on_mobile');
      }
      const { needs = null, isForUser, read } = row;
      const capability = typeof needs === 'function' ? needs(params, app) : needs;
      if (capability !== null && app.about()?.mobileCapabilities.includes(capability) !== true) {
        deps.warn(`${method} 未在 ui.mobile.capabilities 声明 ${capability}——拒绝（plugin=${app.id}）`);
        throw new Refusal('not_available_on_mobile');
      }
      if ((isForUser === true || (isForUser !== false && isForUser(params))) && !app.isInFront()) throw new Refusal('bad_state');
      const question = read(params, call);
      return textOfAnswer(job.take(await row.answer(who, question, document)));
    } catch (error) {
      return JSON.stringify({ ok: false, ...failureReply(error, row?.failure) });
    }
  };

  return async (call, document) => {
    if (underWay >= MOST_AT_ONCE) return;
    const { id = 0, documentId } = call;
    const ended = deps.diagnostics.apps.noteAppCall(app.id);
    underWay++;
    const reply = await answer(call, document);
    underWay--;
    ended(!reply.startsWith('{"ok":false'));
    const script = `window.__orvoMobileRespond(${[id, reply, ...(documentId === undefined ? [] : [documentId])].map(written).join()})`;
    deps.diagnostics.forensics.reportGiantPayload('bridge', `${app.id}/${call.method}`, script.length);
    document.run(script);
  };
}
