import { useIsFocused } from 'expo-router';
import { Tabs } from 'expo-router/js-tabs';
import type { ReactElement } from 'react';
import { View } from 'react-native';
import { useTheme } from '../../theme/AppThemeProvider';
import { useTabsEdgeBack } from './back/use-edge-back';
import { outOfReach } from './out-of-reach';
import { shellTexts } from './texts';

const noBar = () => null;

/** They lie one above the other: only the one in front is there for a screen reader and the Tab key. */
function InReach({ children }: { readonly children: ReactElement }) {
  return (
    <View {...outOfReach(!useIsFocused())} style={{ flex: 1 }}>
      {children}
    </View>
  );
}

const inReach = ({ children }: { readonly children: ReactElement }) => <InReach>{children}</InReach>;

/** The pages that stay alive beside each other. Links and buttons lead from one to another; there is no bar. */
export function TabsLayout() {
  const { colors } = useTheme();
  const swipes = useTabsEdgeBack();
  return (
    <View {...swipes} style={{ flex: 1 }}>
      <Tabs
        // To where one came from: that may be a conversation, which lies beneath them all.
        backBehavior="history"
        tabBar={noBar}
        screenLayout={inReach}
        screenOptions={{ headerShown: false, sceneStyle: { backgroundColor: colors.bgElevated } }}
      >
        <Tabs.Screen name="index" options={{ title: shellTexts.tabs.home }} />
        <Tabs.Screen name="profile" options={{ title: shellTexts.tabs.profile }} />
      </Tabs>
    </View>
  );
}
