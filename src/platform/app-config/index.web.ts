import Constants from 'expo-constants';
import { readSettings } from './read-settings';

export const appConfig = readSettings(Reflect.get(globalThis, 'orvoSettings'), { version: Constants.expoConfig?.version });
