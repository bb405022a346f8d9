import type { ConnectionData } from '../../core/state';

/** Whether a call to the computer goes out now, instead of waiting for a road. */
export const isInReach = ({ accessToken, connectionState }: Pick<ConnectionData, 'accessToken' | 'connectionState'>) =>
  accessToken !== null && connectionState === 'connected';
