import { useNavigation, useRoute } from 'expo-router';
import { Tabs } from 'expo-router/js-tabs';
import { useState } from 'react';
import { View } from 'react-native';
import { useTheme } from '../../theme/AppThemeProvider';
import { useTabsEdgeBack } from './back/use-edge-back';
import { Page } from './place/Place';
import { shellTexts } from './texts';

const noBar = () => null;

/** The pages that stay alive beside each other. Links and buttons lead from one to another; there is no bar. */
export function TabsLayout() {
  const { colors } = useTheme();
  const swipes = useTabsEdgeBack();
  const { key } = useRoute();
  const { getState } = useNavigation();
  const [isBottom] = useState(() => getState()?.routes[0]?.key === key);
  return (
    <View {...swipes} style={{ flex: 1 }}>
      <Tabs
        // Home lies beneath the others, unless they were opened over a conversation: that is where they lead back to.
        backBehavior={isBottom ? 'firstRoute' : 'history'}
        tabBar={noBar}
        screenLayout={({ children }) => <Page>{children}</Page>}
        screenOptions={{ headerShown: false, sceneStyle: { backgroundColor: colors.bgBase } }}
      >
        <Tabs.Screen name="index" options={{ title: shellTexts.tabs.home }} />
        <Tabs.Screen name="profile" options={{ title: shellTexts.tabs.profile }} />
      </Tabs>
    </View>
  );
}
