// Runs in a page: shows a site as the app does, within the loader.
import { sites } from '../../../src/platform/sites';
import { readMadeUpSite } from '../../contracts/made-up-site';

async function show(): Promise<string> {
  const [site, other] = [await sites.open(readMadeUpSite), await sites.open(readMadeUpSite)];
  document.querySelector('iframe')?.setAttribute('src', `${site.origin}/~site/index.html#/index.html?other=${other.origin}#/notes`);
  return site.origin;
}

Object.assign(globalThis, { show });
