// When each step of the app's start happened. One record for the life of the process; every recovery trace keeps a copy.
//
// Names that end in "At" are wall time, in "Ms" durations, all in milliseconds; flags are 1 or 0. The marks of the native
// clock are on the script's monotonic clock.

type NativeClockMark =
  `native${'Application' | 'Foreground'}Clock${'Available' | 'Source' | 'ErrorBoundMs' | 'SampleBefore' | 'SampleAfter' | 'MappedStart'}`;

export type StartupMark =
  | 'bundleEntryAt'
  | 'moduleRuntimeAt'
  | 'uiKitAt'
  | 'entryAt'
  | 'routerEntryStartedAt'
  | 'routerEntryReturnedAt'
  | 'rootModuleAt'
  | 'animationInitStartedAt'
  | 'animationInitReturnedAt'
  | 'storeModuleAt'
  | NativeClockMark
  | 'hydrateAt'
  | 'localStartupAttempt'
  | 'applicationStartedAt'
  | `local_${'config' | 'account' | 'preference' | 'identity' | 'lanEnabled' | 'diagUnlocked'}At`
  | 'preferenceMigratedAt'
  | 'preferencesAt'
  | 'accountAt'
  | 'localChoiceStartedAt'
  | 'localChoiceCompletedAt'
  | 'foregroundAt'
  | 'foregroundAwayMs'
  | 'preparationRootId'
  | 'preparationRootAt'
  | 'preparationLocalFailures'
  | 'preparationAttempt'
  | 'preparationAttemptLimit'
  | `rtc${'Begin' | 'Credentials' | 'LocalDescription' | 'Gathered' | 'Answer' | 'Channel' | 'Pair' | 'InitStarted' | 'InitFinished'}At`
  | 'rtcHealthStartedAt'
  | 'rtcHealthAt'
  | 'rtcHealthStatus'
  | 'rtcHealthFailedAt'
  | 'nativeProofAgeMs'
  | 'nativeProofEndpointMatch'
  | 'nativeProofOk'
  | 'nativeWebViewsPaused'
  | 'nativeWebViewsResumed'
  | 'cloudWarmAt'
  | 'cloudWarmOk'
  | 'nativeProofReadError'
  | 'streamOpenStartedAt'
  | 'streamOpenDispatchedAt'
  | 'nativeSseOpenAt'
  | 'nativeSseFrameAt'
  | 'nativeSseDispatchMs'
  | 'nativeSseFirstFrameAt'
  | 'nativeSseFirstFrameDispatchMs'
  | 'syncFactsCommitStartedAt'
  | 'syncFactsCommittedAt'
  | 'snapshotSyncCompleteAt'
  | 'syncCursorCommitStartedAt'
  | 'syncCursorCommittedAt';

export type StartupTiming = Partial<Record<StartupMark, number>>;

export const startupTiming: StartupTiming = {};
