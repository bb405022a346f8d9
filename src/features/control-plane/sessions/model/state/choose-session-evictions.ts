// Which sessions leave the phone's memory when there are too many in it: those that nobody has looked at for longest.

const SESSION_MEMORY_MAX_COUNT = 16;
const SESSION_MEMORY_MAX_BYTES = 33_554_432;

interface SessionInMemory {
  readonly id: string;
  readonly bytes: number;
  /** Rises from one look to the next. */
  readonly touched: number;
}

const LIMITS = { count: SESSION_MEMORY_MAX_COUNT, bytes: SESSION_MEMORY_MAX_BYTES };

/** Oldest first. Those that are spared stay, also above the limits. */
export function chooseSessionEvictions(
  sessions: readonly SessionInMemory[],
  spared: ReadonlySet<string>,
  limits: { readonly count: number; readonly bytes: number } = LIMITS,
): readonly string[] {
  let count = sessions.length;
  let bytes = sessions.reduce((sum, session) => sum + session.bytes, 0);
  const evicted: string[] = [];
  for (const session of [...sessions].sort((a, b) => a.touched - b.touched)) {
    if (count <= limits.count && bytes <= limits.bytes) break;
    if (spared.has(session.id)) continue;
    evicted.push(session.id);
    count--;
    bytes -= session.bytes;
  }
  return evicted;
}
