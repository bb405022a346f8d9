import { ImpactFeedbackStyle, impactAsync, NotificationFeedbackType, notificationAsync } from 'expo-haptics';
import type { Haptics } from './port';

export const haptics: Haptics = {
  success: () => notificationAsync(NotificationFeedbackType.Success),
  step: () => impactAsync(ImpactFeedbackStyle.Light),
};
