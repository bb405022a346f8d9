import Constants from 'expo-constants';
import { readSettings } from './read-settings';

const config = Constants.expoConfig;

export const appConfig = readSettings(config?.extra, { version: config?.version, developmentHost: config?.hostUri });
