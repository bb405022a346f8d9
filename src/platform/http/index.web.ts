/*
 * Passes requests on to the browser's own fetch, looked up anew for each one.
 */
import { createHttp } from './create-http';

export const http = createHttp({ fetch: (url, request) => fetch(url, request) });
