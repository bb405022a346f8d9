import { ProfilePage } from '../../src/components/profile/ProfilePage';
import { DeviceCard } from '../../src/components/profile/DeviceCard';
import { ChatStatusProvider } from '../../src/components/status/ChatStatusProvider';
import { StatusHost } from '../../src/components/status/StatusHost';
import { DialogHost } from '../../src/platform/dialog/DialogHost';
import { useTheme } from '../../src/theme/AppThemeProvider';
import { connectedTo, createSampleStore } from '../screens/sample-store';

const nothing = () => undefined;
const balance = { balance: 1284.6, failed: false, onRecharge: nothing, onStatement: nothing };
const connected = createSampleStore({ ...connectedTo('mac'), diagnosticsUnlocked: true });
const choosing = createSampleStore();
const fresh = createSampleStore({ availableDevices: [] });

export function Profile() {
  const { colors } = useTheme();
  return (
    <ChatStatusProvider store={connected} route="/profile">
      <ProfilePage
        store={connected}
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
  );
}

export function Picker() {
  const { colors } = useTheme();
  return (
    <ChatStatusProvider store={choosing} route="/">
      <DeviceCard selectionRequired store={choosing} websiteUrl="https://orvo.example" onFailureHistory={nothing} />
      <DialogHost colors={colors} />
    </ChatStatusProvider>
  );
}

export function NoComputer() {
  return (
    <ChatStatusProvider store={fresh} route="/">
      <DeviceCard selectionRequired store={fresh} websiteUrl="https://orvo.example" onFailureHistory={nothing} />
    </ChatStatusProvider>
  );
}
