import { useLocalSearchParams } from 'expo-router';
import { AppRoute } from '../../src/components/mini-apps/AppRoute';

export default function AppViewShim() {
  const { pluginId } = useLocalSearchParams();
  return <AppRoute id={typeof pluginId === 'string' ? pluginId : ''} />;
}
