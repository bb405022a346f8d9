import { createPeerConnections } from './create-peer-connections';

export const peerConnections = createPeerConnections((configuration) => new RTCPeerConnection(configuration));
