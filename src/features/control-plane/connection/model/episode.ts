// The attempts to reach one computer over one network, until one works or the user is asked.
//
//   open ── four counted attempts have failed ──▶ given up ── the user does something, or the network is another ──▶ a new one
//     └──── healthy: the count starts over

export const MAX_ATTEMPTS = 4;

export interface RecoveryEpisode {
  /** Account, computer, network and preference. */
  readonly key: string;
  readonly attempts: number;
  readonly hasGivenUp: boolean;
}

export const beginEpisode = (key: string): RecoveryEpisode => ({ key, attempts: 0, hasGivenUp: false });

/** One attempt more. Behind the last nothing is tried any more. */
export function countAttempt(episode: RecoveryEpisode): RecoveryEpisode {
  const attempts = episode.attempts + 1;
  return { ...episode, attempts, hasGivenUp: attempts > MAX_ATTEMPTS };
}

/** The attempt that was counted last has failed. */
export const countFailure = (episode: RecoveryEpisode): RecoveryEpisode => ({ ...episode, hasGivenUp: episode.attempts >= MAX_ATTEMPTS });

export const heal = ({ key }: RecoveryEpisode): RecoveryEpisode => beginEpisode(key);

/** The line has ended by itself: that counts, too, since a road whose lines do not hold is of no use. */
export function countLostLine(episode: RecoveryEpisode): RecoveryEpisode {
  const attempts = Math.max(1, episode.attempts);
  return { ...episode, attempts, hasGivenUp: attempts >= MAX_ATTEMPTS };
}

/** Whether what fails now had better be given time. */
export const hasFewTriesLeft = ({ attempts }: RecoveryEpisode): boolean => attempts > MAX_ATTEMPTS - 2;
