// What the present way to the computer can carry.
import type { ConnectionData } from '../../core/state';

type TransportPath = 'lan' | 'direct' | 'relay' | 'fallback' | 'pending';

type Transport = Pick<ConnectionData, 'transportMode' | 'dcActive' | 'rtcRoute'>;
type Connection = Transport & Pick<ConnectionData, 'connectionState' | 'realtimeHealth' | 'lanTicket'>;

interface TransportCapabilities {
  /** Mini apps may call the computer. A relayed data channel is enough, the cloud tunnel never is. */
  readonly appRpcCapable: boolean;
  /** So may calls that must not pass through any service. */
  readonly directOnlyCapable: boolean;
  readonly pathLabel: TransportPath;
}

export function transportPathLabel({ transportMode, dcActive, rtcRoute }: Transport): TransportPath {
  if (transportMode === 'lan-direct') return 'lan';
  if (transportMode !== 'webrtc' || !dcActive) return 'fallback';
  return rtcRoute === 'unknown' ? 'pending' : rtcRoute;
}

export function resolveTransportCapabilities(state: Connection): TransportCapabilities {
  const pathLabel = transportPathLabel(state);
  const live = state.connectionState === 'connected' && state.realtimeHealth === 'live';
  const lan = pathLabel === 'lan' && state.lanTicket !== null && state.lanTicket !== '';
  const dataChannel = state.transportMode === 'webrtc' && state.dcActive;
  return { appRpcCapable: live && (lan || dataChannel), directOnlyCapable: live && (lan || pathLabel === 'direct'), pathLabel };
}

/** Whether large attachments may take this way. */
export function attachmentBulkCapable(state: Connection & { readonly relayCongested?: boolean }): boolean {
  const { appRpcCapable, pathLabel } = resolveTransportCapabilities(state);
  return appRpcCapable && pathLabel !== 'pending' && !(pathLabel === 'relay' && state.relayCongested === true);
}

/** The way that a registered data channel takes. */
export function dataChannelRoute(
  transport: { readonly isAlive: boolean; readonly isDirect: boolean } | null | undefined,
): 'direct' | 'relay' | 'none' {
  if (transport?.isAlive !== true) return 'none';
  return transport.isDirect ? 'direct' : 'relay';
}
