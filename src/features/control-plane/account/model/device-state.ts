// The account's computers and the one that the phone works with.
import type { Locals } from '../../../../../lib/transition';
import { originOrNothing } from '../../core/base-url';
import type { RuntimeConfig } from '../../core/runtime-config';
import { DOMAIN_FIELDS } from '../../core/state';
import type { DataFields, DeviceData } from '../../core/state';
import { defineStateDomain, layerChange } from '../../core/state-domain';
import type { DataPatch, Guard } from '../../core/state-domain';
import { isComputerDevice, markDeviceOffline, sortDevicesForDisplay } from './computer';
import type { Computer } from './computer';

type DeviceField = (typeof DOMAIN_FIELDS.device)[number];
type DevicePatch = DataPatch<DeviceField>;
type Change = (own: Readonly<Pick<DataFields, DeviceField>>) => DevicePatch;
type ComputerChoice = Pick<RuntimeConfig, 'deviceId' | 'pcBaseUrl'>;

const binding = ({ deviceId, pcBaseUrl }: ComputerChoice) => ({
  'runtimeConfig.deviceId': deviceId,
  'runtimeConfig.pcBaseUrl': originOrNothing(pcBaseUrl),
});

/** Nothing is known of the account's computers. A signed-in user's choice is about to be read. */
export const unknownComputers = (signedIn: boolean) =>
  ({
    availableDevices: [],
    selectedDeviceId: null,
    deviceSelectionState: signedIn ? 'loading' : 'required',
    deviceSelectionMessage: null,
    deviceRefreshState: 'idle',
    deviceRefreshMessage: null,
  }) satisfies DevicePatch;

export function createDeviceState() {
  const domain = defineStateDomain<Change, 'account changed'>()({
    name: 'device',
    fields: DOMAIN_FIELDS.device,
    resets: ['account'],
    plan({ own, intent, resets }) {
      const account = layerChange(resets, 'account');
      if (account === undefined) return { patch: intent?.(own) ?? {} };
      const cleared = unknownComputers(account.next !== null);
      return { patch: { ...cleared, ...intent?.({ ...own, ...cleared }) }, local: 'account changed' };
    },
  });
  let accountChanges = 0;
  const command = (change: Change, guard?: Guard) => domain.command(change, guard);

  return {
    registration: domain.registration,
    /** How often the account has changed: what was begun under an older value is dropped, also when that account is back. */
    accountChanges: () => accountChanges,
    applyLocal(locals: Locals) {
      if (domain.localOf(locals) !== undefined) accountChanges++;
    },
    clearBinding: (signedIn: boolean) => command(() => ({ ...binding({ deviceId: '', pcBaseUrl: '' }), ...unknownComputers(signedIn) })),
    configureDevice: (config: ComputerChoice, guard?: Guard) => command(() => binding(config), guard),
    discoveredEndpoint: (pcBaseUrl: string, guard?: Guard) =>
      command(() => ({ 'runtimeConfig.pcBaseUrl': originOrNothing(pcBaseUrl) }), guard),
    clearRoster: () => command(() => ({ availableDevices: [] })),
    /** Shows the computers of an earlier run until the roster is read; never over one that is already there. */
    restoreOfflineRoster: (computers: readonly Computer[], guard?: Guard) =>
      command(({ availableDevices }) => {
        if (availableDevices.length > 0) return {};
        return { availableDevices: sortDevicesForDisplay(computers.filter(isComputerDevice).map(markDeviceOffline)) };
      }, guard),
    beginDiscovery: (guard?: Guard) =>
      command(() => ({ deviceRefreshState: 'refreshing', deviceRefreshMessage: '正在刷新设备列表...' }), guard),
    idleDiscovery: () => command(() => ({ availableDevices: [], deviceRefreshState: 'idle', deviceRefreshMessage: null })),
    discovered: (computers: readonly Computer[], state: DeviceData['deviceRefreshState'], message: string | null, guard?: Guard) =>
      command(() => ({ availableDevices: computers, deviceRefreshState: state, deviceRefreshMessage: message }), guard),
    beginSelection: (guard?: Guard) => command(() => ({ deviceSelectionState: 'loading', deviceSelectionMessage: null }), guard),
    missingAccountEndpoints: () =>
      command(() => ({
        selectedDeviceId: null,
        deviceSelectionState: 'error',
        deviceSelectionMessage: '当前环境的账号或电脑服务地址未配置',
      })),
    restoreSelection: (config: ComputerChoice, guard?: Guard) =>
      command(
        () => ({
          ...binding(config),
          selectedDeviceId: config.deviceId || null,
          deviceSelectionState: config.deviceId === '' ? 'required' : 'selected',
          deviceSelectionMessage: null,
        }),
        guard,
      ),
    /** An unreadable choice must be read again; a failed one leaves the computer of before. */
    selectionFailed: (unreadable: boolean, guard?: Guard) =>
      command(
        () =>
          unreadable
            ? { deviceSelectionState: 'error', deviceSelectionMessage: '本机电脑选择暂时无法读取，请重试' }
            : { deviceSelectionMessage: '电脑选择未能完成，请重试' },
        guard,
      ),
  };
}
