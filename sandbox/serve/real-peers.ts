// Direct lines over the real network, for phones and browsers that call this machine.
import type { DataChannel as NativeChannel } from 'node-datachannel';
import { codedError } from '../../lib/coded-error';
import type { DataChannel } from '../../src/platform/peer-connection/port';
import type { Answering } from '../channel/answering';

/** Those that nobody holds on to would be cleared away, and their lines with them. */
const open = new Set<unknown>();

export const realPeers: Answering = {
  async answer(offer, hear) {
    // Loaded with the first call: it brings a library of the system's with it.
    const { default: native } = await import('node-datachannel');
    const peer = new native.PeerConnection('computer', { iceServers: [] });
    open.add(peer);
    peer.onStateChange((state) => {
      if (state === 'closed' || state === 'failed') open.delete(peer);
    });
    const gathered = new Promise<void>((resolve) => {
      peer.onGatheringStateChange((state) => {
        if (state === 'complete') resolve();
      });
    });
    peer.onDataChannel((channel) => {
      hear(channelOver(channel), channel.getLabel());
    });
    peer.setRemoteDescription(offer, 'offer');
    await gathered;
    const sdp = peer.localDescription()?.sdp;
    if (sdp === undefined) throw codedError('no_answer');
    return {
      sdp,
      addCandidate(text) {
        peer.addRemoteCandidate(text, '0');
      },
      close() {
        peer.close();
      },
    };
  },
};

function channelOver(native: NativeChannel): DataChannel {
  const messages = new Set<(text: string) => void>();
  const ends = new Set<() => void>();
  let state: DataChannel['readyState'] = 'open';
  native.onMessage((text) => {
    if (typeof text === 'string') for (const message of messages) message(text);
  });
  native.onClosed(() => {
    state = 'closed';
    for (const end of ends) end();
  });
  return {
    get readyState() {
      return state;
    },
    get bufferedAmount() {
      return state === 'open' ? native.bufferedAmount() : 0;
    },
    send(text) {
      native.sendMessage(text);
    },
    close() {
      native.close();
    },
    listen({ message, end }) {
      if (message !== undefined) messages.add(message);
      if (end !== undefined) ends.add(end);
      return () => {
        if (message !== undefined) messages.delete(message);
        if (end !== undefined) ends.delete(end);
      };
    },
  };
}
