// Answers that go on and on, such as the computer's events, piece by piece over a data channel.
import type { Clock } from '../../../../lib/clock';
import { messageOf } from '../../../../lib/coded-error';
import { present, textOr } from '../../../../lib/json';
import { RequestBudget } from '../../../../lib/request-budget';
import type { DcRequest, DcStreamHandlers } from '../clients/engine-transports';
import type { ChannelLine } from './channel-line';
import type { ChannelTraffic } from './channel-traffic';
import { textOf } from './model/channel-frame';

interface ChannelStreamsOptions {
  readonly line: ChannelLine;
  readonly traffic: ChannelTraffic;
  readonly clock: Clock;
  readonly openTimeoutMs: number;
}

const nothing = () => undefined;

export function createChannelStreams({ line, traffic, clock, openTimeoutMs }: ChannelStreamsOptions) {
  /**
   * The time limit and the request's signal count until the first piece. One of `onEnd` and `onError` is called, once; after the
   * result was called, neither.
   */
  return function openStream(request: Omit<DcRequest, 'bodyText'>, handlers: DcStreamHandlers, parent?: RequestBudget): () => void {
    const { method, path, query, headers, signal, timeoutMs = openTimeoutMs } = request;
    const refusal = line.refusal();
    if (refusal !== undefined) {
      queueMicrotask(() => {
        handlers.onError(refusal.message);
      });
      return nothing;
    }
    const opening = parent?.child([signal]) ?? new RequestBudget(clock, timeoutMs, [signal]);
    const id = line.nextId();
    // One for the whole stream: the computer cuts it anywhere, also inside a character.
    const decoder = new TextDecoder();
    const opened = () => {
      opening.dispose();
      opening.signal.removeEventListener('abort', notOpened);
    };
    const end = (tell: () => void) => {
      if (!line.end(id)) return;
      opened();
      tell();
    };
    const fail = (code: string) => {
      end(() => {
        handlers.onError(code);
      });
    };
    const notOpened = () => {
      end(() => {
        line.sendCancel(id);
        handlers.onError(opening.error?.message ?? 'rtc_stream_open_timeout');
      });
    };

    line.wait(id, {
      category: 'dc.stream-open',
      receive(frame, text) {
        const { type, error } = frame;
        if (type === 'stream_chunk') {
          opened();
          const piece = textOf(frame, decoder);
          traffic.receivedEvents(text, piece);
          handlers.onChunk(piece);
        } else if (type === 'stream_end') {
          end(() => {
            const rest = decoder.decode();
            if (rest !== '') handlers.onChunk(rest);
            handlers.onEnd();
          });
        } else if (type === 'error') fail(textOr(error, '') || 'rtc_stream_error');
      },
      lost() {
        fail('rtc_closed');
      },
    });
    opening.signal.addEventListener('abort', notOpened);
    if (opening.signal.aborted) {
      notOpened();
      return nothing;
    }
    try {
      const call = { action: 'engine_stream', stream: true, request_id: id, method, path } as const;
      line.sendEnvelope({ type: 'request', ...call, ...present({ query, headers }) });
    } catch (error) {
      fail(messageOf(error));
    }
    return () => {
      end(() => {
        line.sendCancel(id);
      });
    };
  };
}
