import type { FollowKeyboard } from './port';

/** A browser's own bars come and go by less than this; what takes more is a keyboard. */
const leastKeyboard = 120;

/** A browser does not speak of its keyboard, but the part of the page that one can see shrinks by it. */
export const followKeyboard: FollowKeyboard = (listener) => {
  const view = window.visualViewport;
  if (view === null) return () => undefined;
  const tell = () => {
    const top = view.offsetTop + view.height;
    listener({ visible: view.scale === 1 && window.innerHeight - top > leastKeyboard, top });
  };
  view.addEventListener('resize', tell);
  tell();
  return () => {
    view.removeEventListener('resize', tell);
  };
};
