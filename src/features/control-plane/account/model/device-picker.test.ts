import { expect, it } from 'vitest';
import { devicePickerPhase } from './device-picker';

const mac = { platform: 'macOS', status: 'online' } as const;
const away = { platform: 'windows', status: 'offline' } as const;
const phone = { platform: 'Android 14', status: 'online' } as const;

it.each([
  ['loading', 'selected', 'idle', [mac]],
  ['error', 'selected', 'error', [mac]],
  ['error', 'error', 'success', []],
  ['empty', 'required', 'success', [phone]],
  ['offline', 'required', 'success', [away, phone]],
  ['ready', 'required', 'success', [away, mac]],
] as const)('is %s when the choice is %s and the roster %s', (phase, selection, refresh, devices) => {
  expect(devicePickerPhase(selection, refresh, devices)).toBe(phase);
});
