// Opens the line on which the computer tells its events: over the data channel while there is one, else as an answer that never ends,
// from the computer itself or through the cloud.
import { wait } from '../../../../lib/clock';
import { messageOf } from '../../../../lib/coded-error';
import { DEFAULT_REQUEST_TIMEOUT_MS, RequestBudget } from '../../../../lib/request-budget';
import type { DataChannelTransport } from '../clients/engine-transports';
import { buildAgentPath, resolveAgentBaseUrl } from '../clients/model/engine-address';
import { requestContext } from '../connection/model/request-context';
import type { Core } from '../runtime/core';
import { EVENT_STREAM_PATH, eventStreamQuery } from './model/event-stream-query';
import type { ResumePoint } from './model/realtime-frame';

/** How a line has ended by itself. The status is that of a refusal. */
export interface LineFault {
  readonly message: string;
  readonly status?: number;
}

export interface LineHandlers {
  readonly piece: (piece: string | Uint8Array) => void;
  /** Whether nothing but text streams in. */
  readonly isText?: () => boolean;
  /** Once, and never after the line was closed. */
  readonly ended: (fault: LineFault) => void;
}

/** Text is read as often as it can be drawn: word for word the phone would work twice as much. */
const TEXT_MS = 100;

/** Answers what closes the line. Until its first piece has come it must keep to the budget. */
export function openRealtimeStream(
  { calls, clock, deps, domains, read }: Core,
  resume: ResumePoint | undefined,
  { piece, isText, ended }: LineHandlers,
  parent?: RequestBudget,
  channel: DataChannelTransport | null = calls.transports.getWebRtcTransport(),
): () => void {
  const { activeSessionId } = read();
  const { config, token: known } = requestContext(read());
  const workspace = config.workspacePath.trim();
  const headers = workspace === '' ? {} : { 'X-Fenn-Workspace': encodeURIComponent(workspace) };
  const query = eventStreamQuery(
    resume,
    domains.mobileSync.isModern() ? { profile: 'mobile-sync-v1', ...(activeSessionId === null ? {} : { activeSessionId }) } : {},
  );
  if (channel !== null) {
    const request = { method: 'GET', path: EVENT_STREAM_PATH, query, headers };
    const end = (message: string) => {
      ended({ message });
    };
    return channel.openStream(
      request,
      {
        onChunk: piece,
        onEnd: () => {
          end('rtc_stream_end');
        },
        onError: end,
      },
      parent,
    );
  }

  const line = new AbortController();
  const opening = parent?.child([line.signal]) ?? new RequestBudget(clock, DEFAULT_REQUEST_TIMEOUT_MS, [line.signal]);
  const url = `${resolveAgentBaseUrl(config)}${buildAgentPath(config, `${EVENT_STREAM_PATH.slice('/agent'.length)}?${query}`)}`;
  const ask = (token: string) =>
    opening.run(() =>
      deps.platform.http.request({
        url,
        method: 'GET',
        // Whoever compresses may hold events back.
        headers: { ...headers, Authorization: `Bearer ${token}`, 'accept-encoding': 'identity' },
        signal: line.signal,
      }),
    );
  const follow = async () => {
    const token = calls.refresh.newestOf(known);
    let reply = await ask(token);
    if (reply.status === 401 && config.lanBaseUrl === undefined) {
      const fresh = await opening.run(() => calls.refresh.ensureFreshToken(token));
      if (fresh !== null && fresh !== token) reply = await ask(fresh);
    }
    if (reply.status !== 200) return { message: 'SSE connection failed', status: reply.status };
    const pieces = reply.pieces()[Symbol.asyncIterator]();
    for (let next = await opening.run(() => pieces.next()); next.done !== true; next = await pieces.next()) {
      opening.dispose();
      piece(next.value);
      if (isText?.() === true) await wait(clock, TEXT_MS);
    }
    return { message: 'SSE connection ended' };
  };
  void follow()
    .catch((error: unknown): LineFault => ({ message: messageOf(error) }))
    .then((fault) => {
      const wasClosed = line.signal.aborted;
      opening.dispose();
      line.abort();
      if (!wasClosed) ended(fault);
    });
  return () => {
    line.abort();
  };
}
