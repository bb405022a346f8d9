// Where a call goes: to the computer itself on the local network, else through the cloud server's tunnel to it.
import { tellUser } from '../../../../../lib/coded-error';
import type { Operation } from '../../../../../shared/agent-contract/operations';
import { plainPath } from '../../../../../shared/agent-contract/request-path';
import { normalizeBaseUrl } from '../../core/base-url';
import type { RuntimeConfig } from '../../core/runtime-config';

type Addresses = Pick<RuntimeConfig, 'serverBaseUrl' | 'deviceId' | 'lanBaseUrl'>;

const TUNNEL = '/api/v1/mobile/devices/';
const TUNNELLED = /^\/api\/v1\/mobile\/devices\/[^/]+(?=\/agent\/)/;
const DEVICE = /^\/api\/v1\/mobile\/devices\/[^/]+/;

const lanBaseUrlOf = ({ lanBaseUrl }: Addresses) => lanBaseUrl?.trim() ?? '';

export function resolveAgentBaseUrl(config: Addresses): string {
  return lanBaseUrlOf(config) || normalizeBaseUrl(config.serverBaseUrl);
}

function buildDevicePath({ deviceId }: Addresses, path: string): string {
  if (deviceId === '') throw tellUser('请先选择一台在线 PC');
  return plainPath(`${TUNNEL}${encodeURIComponent(deviceId)}${path}`);
}

/** The path of an engine call, given without its leading "/agent". */
export function buildAgentPath(config: Addresses, rest: string): string {
  return lanBaseUrlOf(config) === '' ? buildDevicePath(config, `/agent${rest}`) : plainPath(`/agent${rest}`);
}

export function addressOperation(
  config: Addresses,
  { service, encodedPath }: Operation,
): { readonly baseUrl: string; readonly path: string } {
  if (service === 'engine')
    return { baseUrl: resolveAgentBaseUrl(config), path: buildAgentPath(config, encodedPath.slice('/agent'.length)) };
  return {
    baseUrl: normalizeBaseUrl(config.serverBaseUrl),
    path: service === 'device' ? buildDevicePath(config, encodedPath) : encodedPath,
  };
}

export const isTunnelPath = (path: string) => path.startsWith(TUNNEL);

/** What stands in front of a path on the computer: nothing at home. */
export const devicePathIn = (path: string): string => DEVICE.exec(path)?.[0] ?? '';

/** The path on the computer of a call that goes through the tunnel; undefined for every other call. */
export function tunnelledPath(path: string): string | undefined {
  return TUNNELLED.test(path) ? path.replace(TUNNELLED, '') : undefined;
}

/** The path by which traffic is counted: the same whatever road was taken. */
export function relayPrefixForMeter(path: string): string {
  return (tunnelledPath(path) ?? path).replace(/^\/agent(?=\/)/, '');
}
