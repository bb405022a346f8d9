import { AppState as System } from 'react-native';
import type { AppState, AppStateName } from './port';

const nameOf = (state: string): AppStateName => (state === 'background' || state === 'inactive' ? state : 'active');

export const appState: AppState = {
  current: () => nameOf(System.currentState),
  subscribe(listener) {
    const subscription = System.addEventListener('change', (state) => {
      listener(nameOf(state));
    });
    return () => {
      subscription.remove();
    };
  },
};
