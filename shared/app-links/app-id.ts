import { isText } from '../../lib/json';

/** How mini apps are named, in links and wherever else; clients that change favourites are named the same way. */
export const validAppId = (value: unknown): value is string => isText(value) && /^[A-Za-z0-9][\w.-]{0,127}$/.test(value);
