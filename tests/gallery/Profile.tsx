/*
 * Shows the profile page of a connected account and, apart from it, the device card before a
 * computer is chosen. Each sample has its own store, made once when the module loads, so what one
 * changes is not seen in the others. The callbacks towards other pages do nothing.
 */
import { ProfilePage } from '../../src/components/profile/ProfilePage';
import { DeviceCard } from '../../src/components/profile/DeviceCard';
import { ChatStatusProvider } from '../../src/components/status/ChatStatusProvider';
import { StatusHost } from '../../src/components/status/StatusHost';
import { DialogHost } from '../../src/platform/dialog/DialogHost';
import { useTheme } from '../../src/theme/AppThemeProvider';
import { SampleCore } from '../screens/sample-core';
import { connectedTo, createSampleStore } from '../screens/sample-store';

const nothing = () => undefined;
/**
 * A fixed sum that did not fail to load; the page gets it as a prop and not from the store.
 */
const balance = { balance: 1284.6, failed: false, onRecharge: nothing, onStatement: nothing };
/**
 * Diagnostics are unlocked from the start, so nobody has to unlock them first.
 */
const connected = createSampleStore({ ...connectedTo('mac'), diagnosticsUnlocked: true });
const choosing = createSampleStore();
/**
 * An empty list, where `choosing` keeps the devices that the sample store brings.
 */
const fresh = createSampleStore({ availableDevices: [] });

/**
 * The dialog host takes its colours as a prop, which is why the theme is read here, outside
 * `SampleCore`.
 */
export function Profile() {
  const { colors } = useTheme();
  return (
    <SampleCore store={connected}>
      <ChatStatusProvider route="/profile">
        <ProfilePage
          balance={balance}
          buildStamp="dev-local"
          onBack={nothing}
          onDiagnostics={nothing}
          websiteUrl="https://orvo.example"
          onFailureHistory={nothing}
        />
        <StatusHost />
        <DialogHost colors={colors} />
      </ChatStatusProvider>
    </SampleCore>
  );
}

export function Picker() {
  const { colors } = useTheme();
  return (
    <SampleCore store={choosing}>
      <ChatStatusProvider route="/">
        <DeviceCard selectionRequired websiteUrl="https://orvo.example" onFailureHistory={nothing} />
        <DialogHost colors={colors} />
      </ChatStatusProvider>
    </SampleCore>
  );
}

/**
 * Draws the card alone, without a dialog host, and so needs no theme.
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
