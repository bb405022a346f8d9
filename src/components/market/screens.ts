// The apps page and the store share their parts, so the browser gets them together.
export { AppsScreen } from './AppsScreen';
export { StoreScreen } from './StoreScreen';
