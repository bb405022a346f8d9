// A computer of the signed-in account, as the picker lists it.

export interface Computer {
  readonly id: string;
  readonly name: string;
  readonly platform: string;
  readonly status: 'online' | 'offline' | 'running';
  readonly currentWorkspaceName: string;
  /** ISO time. */
  readonly lastSeenAt: string;
  readonly capabilities: readonly string[];
  readonly agentVersion: string;
  /** Absent when only the account service knows the computer; so is the workspace. */
  readonly pcBaseUrl?: string;
  readonly workspacePath?: string;
}

/** Phones and tablets sign in to the same account and appear among its devices. */
export function isComputerDevice({ platform }: { readonly platform?: unknown }): boolean {
  return typeof platform === 'string' && !/^(ios|ipados|android|iphone|ipad)($|[\s\d._-])/i.test(platform.trim());
}

export const markDeviceOffline = (computer: Computer): Computer => ({ ...computer, status: 'offline' });

/** Reachable ones first, then those seen last. */
export function sortDevicesForDisplay(computers: readonly Computer[]): readonly Computer[] {
  const seen = ({ lastSeenAt }: Computer) => Date.parse(lastSeenAt) || 0;
  const unreachable = ({ status }: Computer) => Number(status === 'offline');
  return [...computers].sort((a, b) => unreachable(a) - unreachable(b) || seen(b) - seen(a));
}
