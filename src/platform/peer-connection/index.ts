import { countQueue, type CountingChannel } from './count-queue';
import { createPeerConnections, type RtcPeerConnection } from './create-peer-connections';

export const peerConnections = createPeerConnections(
  async (configuration) => {
    // It claims the system's side as soon as it is loaded.
    const { RTCPeerConnection } = await import('react-native-webrtc');
    return new RTCPeerConnection(configuration) as unknown as RtcPeerConnection;
  },
  (channel) => countQueue(channel as CountingChannel),
);
