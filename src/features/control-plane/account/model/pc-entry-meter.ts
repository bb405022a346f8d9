// Counts the calls to the user's computers since the app was started, by their purpose.

type PcEntry = 'discovery' | 'authorization' | 'execution' | 'file';

function createPcEntryMeter() {
  const counts: Record<PcEntry, number> = { discovery: 0, authorization: 0, execution: 0, file: 0 };
  return {
    hit(entry: PcEntry) {
      counts[entry]++;
    },
    snapshot: (): Readonly<Record<PcEntry, number>> => ({ ...counts }),
  };
}

export const pcEntryMeter = createPcEntryMeter();
