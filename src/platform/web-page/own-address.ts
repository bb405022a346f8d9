/** Whether an address, or an origin alone, belongs to the site. */
export const isOwnAddress = (origin: string, url: string): boolean =>
  url === origin || (url.startsWith(origin) && /^[/?#]/.test(url.slice(origin.length)));
