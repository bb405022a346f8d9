import { usePathname } from 'expo-router';
import { useOrvoStore } from '../../features/control-plane/runtime/store';
import { secureStore } from '../../platform/secure-store';
import { AppThemeProvider } from '../../theme/AppThemeProvider';
import { createThemeChoice } from '../../theme/theme-choice';
import { createThemePreferences } from '../../theme/theme-preferences';
import { ChatStatusProvider } from '../status/ChatStatusProvider';
import { RootShell } from './RootShell';
import { startRoot } from './start-root';

const themeChoice = createThemeChoice(createThemePreferences(secureStore));
startRoot();

export default function AppRoot() {
  return (
    <AppThemeProvider choice={themeChoice}>
      <ChatStatusProvider store={useOrvoStore} route={usePathname()}>
        <RootShell />
      </ChatStatusProvider>
    </AppThemeProvider>
  );
}
