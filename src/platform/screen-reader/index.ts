import { AccessibilityInfo } from 'react-native';
import { capText } from '../../../lib/cut-text';
import { LONGEST_SAID, type ScreenReader } from './port';

export const screenReader: ScreenReader = {
  say(text) {
    AccessibilityInfo.announceForAccessibilityWithOptions(capText(text, LONGEST_SAID), { queue: true });
  },
};
