import { Tabs } from 'expo-router/js-tabs';
import { useTheme } from '../../theme/AppThemeProvider';
import { shellTexts } from './texts';

/** The pages that stay alive beside each other. Links and buttons lead from one to another; there is no bar. */
export function TabsLayout() {
  const { colors } = useTheme();
  return (
    <Tabs screenOptions={{ headerShown: false, tabBarStyle: { display: 'none' }, sceneStyle: { backgroundColor: colors.bgElevated } }}>
      <Tabs.Screen name="index" options={{ title: shellTexts.tabs.home }} />
      <Tabs.Screen name="profile" options={{ title: shellTexts.tabs.profile }} />
    </Tabs>
  );
}
