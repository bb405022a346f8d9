// The theme that the user has chosen. It is read before anything else, and opens the storage for all that follows.
import { secureStore } from '../../platform/secure-store';
import { createThemeChoice } from '../../theme/theme-choice';
import { createThemePreferences } from '../../theme/theme-preferences';

export const themeChoice = createThemeChoice(createThemePreferences(secureStore));
