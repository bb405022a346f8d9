// Counts what arrives on the computer's event stream.
import { utf8ByteLength } from '../../../../lib/utf8';
import { classifySse } from '../../../../shared/agent-contract/event-categories';
import type { RequestMetering } from '../clients/request-metering';

type StreamTransport = 'lan' | 'tunnel';

export function createSseMeter({ recordTraffic }: Pick<RequestMetering, 'recordTraffic'>) {
  /** Most events are of the same type as the one before. */
  let last = { type: '', category: classifySse('') };
  const categoryOf = (type: string) => {
    if (type !== last.type) last = { type, category: classifySse(type) };
    return last.category;
  };

  return {
    /** Whoever has read the frame says its type and its length in UTF-8, so that it is not read again. */
    meterSseFrame(data: string, transport: StreamTransport, type: string, bytes: number): void {
      if (data === '') return;
      const category = categoryOf(type);
      recordTraffic({ transport, dir: 'down', category, bytes, sampleHead: data });
    },
    meterSsePing(data: string, transport: StreamTransport): void {
      recordTraffic({ transport, dir: 'down', category: 'sse.heartbeat', bytes: utf8ByteLength(data) });
    },
  };
}
