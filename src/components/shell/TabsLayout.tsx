import { Tabs } from 'expo-router/js-tabs';
import { View } from 'react-native';
import { useTheme } from '../../theme/AppThemeProvider';
import { useTabsEdgeBack } from './back/use-edge-back';
import { shellTexts } from './texts';

const noBar = () => null;

/** The pages that stay alive beside each other. Links and buttons lead from one to another; there is no bar. */
export function TabsLayout() {
  const { colors } = useTheme();
  const swipes = useTabsEdgeBack();
  return (
    <View {...swipes} style={{ flex: 1 }}>
      <Tabs tabBar={noBar} screenOptions={{ headerShown: false, sceneStyle: { backgroundColor: colors.bgElevated } }}>
        <Tabs.Screen name="index" options={{ title: shellTexts.tabs.home }} />
        <Tabs.Screen name="profile" options={{ title: shellTexts.tabs.profile }} />
      </Tabs>
    </View>
  );
}
