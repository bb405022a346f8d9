// The waves that run just now: so few that no phone notices them, and none that nobody sees.
import { appState } from '../../../platform/app-state';

const MOST = 8;
const running = new Set<() => void>();
let isWatching = false;

function cancelTextWaves(): void {
  for (const cancel of Array.from(running)) cancel();
}

/** The oldest makes room. The answer takes this one off the list. */
export function registerTextWave(cancel: () => void): () => void {
  if (!isWatching) {
    isWatching = true;
    appState.subscribe((name) => {
      if (name !== 'active') cancelTextWaves();
    });
  }
  const [oldest] = running;
  if (running.size >= MOST && !running.has(cancel)) oldest?.();
  running.add(cancel);
  return () => {
    running.delete(cancel);
  };
}
