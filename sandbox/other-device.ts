// Another device of the computer's owner, at work while a phone looks on. Refusals are thrown with their status.
import { fieldsOf } from '../lib/json';
import type { ModelSelection } from '../shared/agent-contract/mobile-sync/catalog';
import type { Peer } from './wire/peer';

export type OtherDevice = ReturnType<typeof createOtherDevice>;

export function createOtherDevice(engine: Peer) {
  // Hands the request straight to the engine as a function call. The path is resolved against a
  // made-up host because the URL constructor needs an absolute base, and a body goes along with
  // each call, "{}" when none is given, even with GET and DELETE.
  const ask = async (method: string, path: string, body: unknown = {}): Promise<unknown> => {
    const request = {
      method,
      url: new URL(path, 'http://other-device.orvo.test'),
      headers: { 'content-type': 'application/json' },
      body: new TextEncoder().encode(JSON.stringify(body)),
      signal: new AbortController().signal,
    };
    const { status, body: reply } = await engine(request);
    // Callers get a resolved promise only for a status below 400. A 404 on a rename rejects with
    // the method, the path and 404 in its message.
    if (status >= 400) throw new Error(`${method} ${path}: ${status}`);
    // Text is parsed as JSON, and any other kind of body gives undefined.
    return typeof reply === 'string' ? JSON.parse(reply) : undefined;
  };
  return {
    // Encoding keeps an id inside one path segment: "a/b" becomes "a%2Fb" instead of reaching
    // another route.
    rename: (sessionId: string, title: string) => ask('PATCH', `/agent/sessions/${encodeURIComponent(sessionId)}`, { title }),
    remove: (sessionId: string) => ask('DELETE', `/agent/sessions/${encodeURIComponent(sessionId)}`),
    create: (title: string) => ask('POST', '/agent/sessions', { title }),
    send: (sessionId: string, text: string) => ask('POST', `/agent/sessions/${encodeURIComponent(sessionId)}/prompt`, { text }),
    decide: (requestId: string, decision: string) => ask('POST', `/agent/permissions/${encodeURIComponent(requestId)}`, { decision }),
    answer: (requestId: string, answer: unknown) => ask('POST', `/agent/questions/${encodeURIComponent(requestId)}`, { answer }),
    chooseWorkspace: (path: string) => ask('POST', '/agent/workspace', { path }),
    /** The model with which new sessions of a workspace begin. */
    async chooseHomeModel(workspace: string, model: ModelSelection, thinkingLevel = 'high') {
      const path = '/agent/sysapp/model-selection/workspace';
      // The GET has to finish before the PUT, which sends the revision just read as the one it
      // builds on, or 0 when the default has none.
      const { revision: baseRevision = 0 } = fieldsOf(
        fieldsOf(await ask('GET', `${path}?workspace=${encodeURIComponent(workspace)}`))['default'],
      );
      return ask('PUT', path, { workspace, model, thinkingLevel, baseRevision });
    },
    // The provider goes into the path and the model into the body.
    hideModel: ({ providerId, modelId }: ModelSelection) =>
      ask('PUT', `/agent/providers/${encodeURIComponent(providerId)}/model-selection`, { modelId, selected: false }),
    /** "count", "icons", "grouped" or "recent". */
    chooseToolStyle: (style: string) => ask('PUT', '/agent/settings/display-style', { style }),
  };
}
