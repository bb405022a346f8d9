import type { ReactNode } from 'react';

export interface CameraAccess {
  readonly granted: boolean;
  /** Whether the system would still ask the user. */
  readonly mayAsk: boolean;
}

export interface Camera {
  access(): Promise<CameraAccess>;
  /** Asks the user, as far as the system does that. */
  ask(): Promise<CameraAccess>;
}

/** What the camera at the back sees. It tells of a code again and again for as long as that is in view. */
export type QrScanner = (props: { readonly onCode: (text: string) => void }) => ReactNode;
