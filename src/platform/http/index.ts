import { createHttp, type Fetch } from './create-http';

export const http = createHttp({
  fetch: (url, request) => (globalThis as unknown as { readonly fetch: Fetch }).fetch(url, request),
  // The system keeps replies that do not forbid it, whatever the request's cache mode says.
  headers: { 'cache-control': 'no-store' },
  checkLength: true,
  isPiecemeal: true,
});
