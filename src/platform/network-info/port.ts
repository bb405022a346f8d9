export interface NetworkEvent {
  /** "wifi", "cellular", "ethernet", "vpn", "none", "unknown" or another word of the platform. */
  readonly type: string;
  readonly connected: boolean;
  readonly ssid?: string;
  readonly bssid?: string;
  readonly ipAddress?: string;
  readonly cellularGeneration?: string;
}

/** The network that the phone is on. The first event comes soon after subscribing. */
export interface NetworkInfo {
  subscribe(listener: (event: NetworkEvent) => void): () => void;
  /** Looks again: one Wi-Fi to another can pass without an event. */
  refresh(): void;
}
