/*
 * Asks for the device's locales at each call and takes the first.
 */
import { getLocales } from 'expo-localization';
import type { Locale } from './port';

export const locale: Locale = { current: () => getLocales()[0].languageTag };
