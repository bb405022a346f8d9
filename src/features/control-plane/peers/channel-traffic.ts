// Counts what passes over a data channel, by what it carries.
import { isName, type JsonRecord } from '../../../../lib/json';
import { utf8ByteLength } from '../../../../lib/utf8';
import { classifySse } from '../../../../shared/agent-contract/event-categories';
import type { RequestMetering } from '../clients/request-metering';
import { classifyDcEnvelope, classifyRestPath } from '../diagnostics/model/traffic-categories';
import type { OutgoingFrame } from './model/channel-frame';

export type ChannelMetering = Pick<RequestMetering, 'recordTraffic' | 'reportGiantPayload'>;

/** Of a call to the computer. */
export const rtcPathCategory = (path: string): string => classifyRestPath(path.replace(/^\/agent(?=\/)/, ''));

function categoryOf(frame: OutgoingFrame): string {
  if (frame.type === 'cancel') return 'dc.stream-ctl';
  if (frame.path !== undefined && frame.path !== '') return rtcPathCategory(frame.path);
  return frame.type === 'request_chunk' ? 'dc.body-chunk' : 'dc.other';
}

export function createChannelTraffic({ recordTraffic, reportGiantPayload }: ChannelMetering) {
  const frameCounts = new Map<string, number>();
  const sseTypeCounts = new Map<string, number>();
  const count = (counts: Map<string, number>, name: string) => counts.set(name, (counts.get(name) ?? 0) + 1);

  return {
    /** How many frames came of each kind, and events of each type. */
    xray: () => ({ envelopes: Object.fromEntries(frameCounts), sseTypes: Object.fromEntries(sseTypeCounts) }),

    sent(frame: OutgoingFrame, text: string): void {
      const category = categoryOf(frame);
      const bytes = utf8ByteLength(text);
      recordTraffic({ transport: 'dc', dir: 'up', category, bytes });
      reportGiantPayload('dc-up', category, bytes);
    },
    /** `asked` is the category of the call that the frame answers. */
    received({ type }: JsonRecord, text: string, asked: string | undefined): void {
      if (!isName(type)) return;
      count(frameCounts, type);
      const answers = type === 'response' || type === 'error';
      const category = (answers ? asked : undefined) ?? classifyDcEnvelope(type);
      recordTraffic({ transport: 'dc', dir: 'down', category, bytes: utf8ByteLength(text) });
    },
    /** A piece of an event stream, with what it says. */
    receivedEvents(frame: string, events: string): void {
      count(frameCounts, 'stream_chunk');
      const type = /"type":"([a-z._]+)"/.exec(events)?.[1];
      count(sseTypeCounts, type ?? 'heartbeat/other');
      const category = type === undefined ? 'sse.heartbeat' : classifySse(type);
      const bytes = utf8ByteLength(frame);
      recordTraffic({ transport: 'dc', dir: 'down', category, bytes, sampleHead: events });
      reportGiantPayload('dc-down', category, bytes);
    },
  };
}
export type ChannelTraffic = ReturnType<typeof createChannelTraffic>;
