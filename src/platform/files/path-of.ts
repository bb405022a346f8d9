/** The same place as a path, as packages beside Expo's call it. */
export const pathOf = (uri: string): string => decodeURIComponent(uri.replace(/^file:\/\//, ''));
