// Notes in the start-up record what the phone says of its own start, each time that somebody asks.
import type { ActivityGates } from './activity-gates';
import type { MappedStamp, NativeMoment } from './model/native-clock-mapping';
import type { StartupTiming } from './startup-timing';

export function createNativeStartClock(gates: ActivityGates, timing: StartupTiming): (moment: NativeMoment) => MappedStamp | undefined {
  return (moment) => {
    const stamp = gates.nativeStartedClock(moment);
    const clock = moment === 'applicationStartedAt' ? 'nativeApplicationClock' : 'nativeForegroundClock';
    timing[`${clock}Available`] = stamp === undefined ? 0 : 1;
    if (stamp === undefined) {
      for (const mark of ['Source', 'ErrorBoundMs', 'SampleBefore', 'SampleAfter', 'MappedStart'] as const)
        delete timing[`${clock}${mark}`];
      return undefined;
    }
    timing[`${clock}Source`] = stamp.source === 'android-elapsed-realtime' ? 1 : 2;
    timing[`${clock}ErrorBoundMs`] = stamp.errorBoundMs;
    timing[`${clock}SampleBefore`] = stamp.sampledBefore;
    timing[`${clock}SampleAfter`] = stamp.sampledAfter;
    timing[`${clock}MappedStart`] = stamp.at;
    return stamp;
  };
}
