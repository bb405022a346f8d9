/*
 * Shows the card for choosing a computer in two situations, each over a store of its own: one with
 * the devices of the sample, one with none. Selection is required in both. The stores belong to
 * the module, so a choice made there outlasts a new mount.
 */
import { DeviceCard } from '../../src/components/profile/DeviceCard';
import { ChatStatusProvider } from '../../src/components/status/ChatStatusProvider';
import { DialogHost } from '../../src/components/status/DialogHost';
import { SampleCore } from '../screens/sample-core';
import { createSampleStore } from '../screens/sample-store';

const nothing = () => undefined;
const choosing = createSampleStore();
/**
 * The empty list replaces the devices of the sample.
 */
const fresh = createSampleStore({ availableDevices: [] });

export function Picker() {
  return (
    <SampleCore store={choosing}>
      <ChatStatusProvider route="/">
        <DeviceCard selectionRequired websiteUrl="https://orvo.example" onFailureHistory={nothing} />
        <DialogHost />
      </ChatStatusProvider>
    </SampleCore>
  );
}

/**
 * Has no `DialogHost`, unlike `Picker`.
 */
export function NoComputer() {
  return (
    <SampleCore store={fresh}>
      <ChatStatusProvider route="/">
        <DeviceCard selectionRequired websiteUrl="https://orvo.example" onFailureHistory={nothing} />
      </ChatStatusProvider>
    </SampleCore>
  );
}
