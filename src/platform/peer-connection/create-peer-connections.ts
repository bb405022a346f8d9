// Peer connections over an implementation of the W3C's interface: the browser's, the phone's, or one for Node.
import { codedError } from '../../../lib/coded-error';
import { fieldsOf, textOr } from '../../../lib/json';
import type { DataChannel, IceServer, PeerConnection, PeerConnections } from './port';

interface Target {
  addEventListener(name: string, run: (event: object) => void): void;
  removeEventListener(name: string, run: (event: object) => void): void;
}

/** The part of the interface that is used here. */
export interface RtcDataChannel extends Target {
  readonly readyState: string;
  readonly bufferedAmount: number;
  send(text: string): void;
  close(): void;
}

export interface RtcPeerConnection extends Target {
  readonly localDescription: { readonly sdp?: string | null } | null;
  readonly iceGatheringState: string;
  readonly iceConnectionState: string;
  createDataChannel(label: string, options: { ordered: boolean }): RtcDataChannel;
  createOffer(): Promise<object>;
  setLocalDescription(offer: object): Promise<void>;
  setRemoteDescription(answer: { type: 'answer'; sdp: string }): Promise<void>;
  addIceCandidate(candidate: { candidate: string; sdpMid: string; sdpMLineIndex: number }): Promise<void>;
  getStats(): Promise<{ forEach(see: (report: unknown) => void): void }>;
  close(): void;
}

interface RtcServer {
  urls: string[];
  username?: string;
  credential?: string;
}
type OpenRtc = (configuration: { iceServers: RtcServer[] }) => RtcPeerConnection | Promise<RtcPeerConnection>;

/** `queueOf` counts what waits in a channel, where the channel's own count means something else. */
export function createPeerConnections(
  open: OpenRtc,
  queueOf: (channel: RtcDataChannel) => RtcDataChannel = (same) => same,
): PeerConnections {
  return {
    async create(servers) {
      const rtc = await open({ iceServers: servers.map(({ urls, ...credentials }: IceServer) => ({ urls: [...urls], ...credentials })) });
      return {
        createChannel: (label) => channelOver(queueOf(rtc.createDataChannel(label, { ordered: true }))),
        async offer() {
          await rtc.setLocalDescription(await rtc.createOffer());
        },
        get localSdp() {
          return rtc.localDescription?.sdp ?? '';
        },
        get gathering() {
          return rtc.iceGatheringState as PeerConnection['gathering'];
        },
        get ice() {
          return rtc.iceConnectionState as PeerConnection['ice'];
        },
        acceptAnswer: (sdp) => rtc.setRemoteDescription({ type: 'answer', sdp }),
        addCandidate: (candidate) => rtc.addIceCandidate({ candidate, sdpMid: '0', sdpMLineIndex: 0 }),
        async statistics() {
          const reports: unknown[] = [];
          (await rtc.getStats()).forEach((report) => reports.push(report));
          return reports;
        },
        close() {
          rtc.close();
        },
        listen: ({ candidate, gathering, ice }) =>
          listenTo(rtc, {
            icecandidate:
              candidate &&
              ((event) => {
                candidate(textOr(fieldsOf(fieldsOf(event)['candidate'])['candidate'], null));
              }),
            icegatheringstatechange: gathering,
            iceconnectionstatechange: ice,
          }),
      };
    },
  };
}

function channelOver(rtc: RtcDataChannel): DataChannel {
  return {
    get readyState() {
      return rtc.readyState as DataChannel['readyState'];
    },
    get bufferedAmount() {
      return rtc.bufferedAmount;
    },
    send(text) {
      // Not every implementation refuses by itself.
      if (rtc.readyState !== 'open') throw codedError('data_channel_not_open');
      rtc.send(text);
    },
    close() {
      rtc.close();
    },
    listen: ({ open, message, end }) =>
      listenTo(rtc, {
        open,
        message:
          message &&
          ((event) => {
            const { data } = event as { readonly data?: unknown };
            if (typeof data === 'string') message(data);
          }),
        close: end,
        error: end,
      }),
  };
}

function listenTo(target: Target, listeners: Readonly<Record<string, ((event: object) => void) | undefined>>): () => void {
  const given = Object.entries(listeners).flatMap(([name, listener]) => {
    // A function of its own for each: the same one may listen twice.
    return listener === undefined
      ? []
      : [
          {
            name,
            run: (event: object) => {
              listener(event);
            },
          },
        ];
  });
  for (const { name, run } of given) target.addEventListener(name, run);
  return () => {
    for (const { name, run } of given) target.removeEventListener(name, run);
  };
}
