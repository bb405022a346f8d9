// What the shell knows of each page. Every file in screens/ has its row here, and the check of the rooms compares the two.
import { withoutEnd } from '../../../lib/cut-text';

interface Route {
  /** How the page comes in front of the one before; without a word it simply stands there. */
  readonly opens?: 'sliding' | 'sliding, and a swipe takes it away' | 'for itself';
  /** Where phones have no gesture of the system's own, a swipe from the side goes back. */
  readonly swipesBack?: true;
  /** Account and computers are managed here, so the choice of a computer does not cover it. */
  readonly managesComputers?: true;
}

export const routes: Readonly<Record<string, Route>> = {
  '(tabs)/index': {},
  '(tabs)/profile': { swipesBack: true, managesComputers: true },
  '(tabs)/apps': { swipesBack: true },
  '(tabs)/store': { swipesBack: true, managesComputers: true },
  '(tabs)/devices': { swipesBack: true, managesComputers: true },
  'conversation/[id]': { opens: 'sliding, and a swipe takes it away', swipesBack: true },
  messages: { opens: 'sliding, and a swipe takes it away', swipesBack: true },
  'messages/[peerId]': { opens: 'sliding, and a swipe takes it away', swipesBack: true },
  'invite/[ticket]': { opens: 'sliding', swipesBack: true },
  'app-view/[pluginId]': { opens: 'for itself' },
  workspace: { swipesBack: true },
  billing: { swipesBack: true, managesComputers: true },
  diagnostics: { swipesBack: true },
  recharge: { managesComputers: true },
  'cloud-chat': {},
  'heavy-pool': {},
  'heavy-statement': {},
  'session-archive': { opens: 'sliding, and a swipe takes it away' },
  share: {},
};

const tab = '(tabs)/';
const namesOf = (fits: (route: Route) => boolean) => Object.keys(routes).filter((name) => fits(routes[name] ?? {}));
const pathOf = (name: string) => `/${name.replace(tab, '')}`;

export const pushedRoutes = namesOf(({ swipesBack }) => swipesBack === true).filter((name) => !name.startsWith(tab));
export const tabPaths = namesOf(({ swipesBack }) => swipesBack === true)
  .filter((name) => name.startsWith(tab))
  .map(pathOf);

const exemptPaths = namesOf(({ managesComputers }) => managesComputers === true).map(pathOf);

export function deviceGateRouteExempt(path: string): boolean {
  const route = path.length > 1 ? withoutEnd(path, '/') : path;
  return exemptPaths.some((exempt) => route === exempt || route.startsWith(`${exempt}/`));
}
