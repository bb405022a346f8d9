import type { FollowKeyboard } from './port';

/** A browser's own bars come and go by less than this; what takes more is a keyboard. */
const leastKeyboard = 120;

/** What has the focus within a mini app's frame cannot be seen from here. */
const isTyping = () => document.activeElement?.matches('input, textarea, [contenteditable], iframe') === true;

/** A browser does not speak of its keyboard, but the page, or the part of it that one can see, shrinks while one types. */
export const followKeyboard: FollowKeyboard = (listener) => {
  const view = window.visualViewport;
  if (!view) return () => undefined;
  let full = { width: 0, height: 0 };
  const tell = () => {
    const { innerWidth: width, innerHeight: height } = window;
    if (width !== full.width || height > full.height) full = { width, height };
    const top = view.offsetTop + view.height;
    listener({ visible: isTyping() && view.scale === 1 && full.height - top > leastKeyboard, top });
  };
  view.addEventListener('resize', tell);
  tell();
  return () => {
    view.removeEventListener('resize', tell);
  };
};
