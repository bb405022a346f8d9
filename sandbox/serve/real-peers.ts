// Direct lines over the real network, for phones and browsers that call this machine.
import type { DataChannel as NativeChannel, PeerConnection as NativePeer } from 'node-datachannel';
import { codedError } from '../../lib/coded-error';
import type { DataChannel } from '../../src/platform/peer-connection/port';
import type { Answering } from '../channel/answering';

interface RealPeers extends Answering {
  /** Ends every line. Until then the process goes on. */
  close(): void;
}

export function createRealPeers(): RealPeers {
  /** One that nobody holds on to would be cleared away, and its line with it. */
  const open = new Set<NativePeer>();
  const close = (peer: NativePeer) => {
    if (open.delete(peer)) peer.close();
  };
  return {
    async answer(offer, hear) {
      // Loaded with the first call: it brings a library of the system's with it.
      const { default: native } = await import('node-datachannel');
      const peer = new native.PeerConnection('computer', { iceServers: [] });
      open.add(peer);
      peer.onStateChange((state) => {
        if (state === 'closed' || state === 'failed') close(peer);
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
          if (open.has(peer)) peer.addRemoteCandidate(text, '0');
        },
        close() {
          close(peer);
        },
      };
    },
    close() {
      for (const peer of open) close(peer);
    },
  };
}

function channelOver(native: NativeChannel): DataChannel {
  const messages = new Set<(text: string) => void>();
  const ends = new Set<() => void>();
  let state: DataChannel['readyState'] = 'open';
  // A phone that goes away closes it some time before anybody is told, and what is sent then fails.
  const readyState = () => (state === 'open' && !native.isOpen() ? 'closing' : state);
  native.onMessage((text) => {
    if (typeof text === 'string') for (const message of messages) message(text);
  });
  native.onClosed(() => {
    state = 'closed';
    for (const end of ends) end();
  });
  return {
    get readyState() {
      return readyState();
    },
    get bufferedAmount() {
      return readyState() === 'open' ? native.bufferedAmount() : 0;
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
