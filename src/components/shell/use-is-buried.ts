import { useRoute } from 'expo-router';
import { useNavigationState } from 'expo-router/react-navigation';

const MOST_IN_FRONT = 3;

/**
 * Whether so many pages lie in front of the calling one that it need not be drawn. Each session that is opened lies on the one
 * before, for as long as the app runs.
 */
export function useIsBuried(): boolean {
  const { key } = useRoute();
  return useNavigationState(({ routes }) => {
    const at = routes.findIndex((route) => route.key === key);
    return at !== -1 && routes.length - 1 - at > MOST_IN_FRONT;
  });
}
