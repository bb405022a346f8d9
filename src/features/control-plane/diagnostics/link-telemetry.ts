// Reports how the links to the user's computers come up and what travels over them: gathers it, keeps it until the link
// service has it, and never hands one person's reports over as another's.
import type { Clock } from '../../../../lib/clock';
import { present } from '../../../../lib/json';
import { isLinkRecord } from '../../../../shared/link-telemetry/link-batch';
import type { LinkNetwork, LinkRecord, RecordOrigin, TrafficDirection, TrafficRoute } from '../../../../shared/link-telemetry/link-record';
import type { Http } from '../../../platform/http/port';
import { createAlarm } from './alarm';
import { createLinkAttempts } from './link-attempts';
import { createLinkQueue, type LinkQueueFile } from './link-queue';
import { createLinkService, type LinkCredentials } from './link-service';
import { createLinkUploads } from './link-uploads';
import type { LinkPath } from './model/link-attempt';
import { digestDevice, digestOwner } from './model/link-digests';
import type { NewLinkId } from './model/link-ids';
import type { LinkPhone } from './model/link-phone';
import { hasInOwner, normalizeLinkScenario } from './model/link-scenario';
import { createTrafficWindow, startOfHour } from './model/traffic-window';

/** When this many reports wait, they are sent at once. */
const LINK_FLUSH_COUNT = 20;
const FLUSH_AFTER_MS = 60_000;
const FLUSH_ON_RETURN_AFTER_MS = 5000;
const SHORTEST_WAIT_MS = 1000;

/** What the running generation of the app knows. */
export interface LinkTelemetrySource {
  credentials(): LinkCredentials | null;
  deviceId(): Promise<string | null>;
  /** Names account and computer; empty while nobody is signed in. */
  owner(): string;
  subscribeOwner(changed: () => void): () => void;
  path(): LinkPath | null;
}

interface LinkTelemetryDeps {
  readonly clock: Clock;
  readonly http: Http;
  readonly file: LinkQueueFile;
  readonly newLinkId: NewLinkId;
  /** What every report says of the app and its phone. */
  readonly phone: LinkPhone;
  readonly source: LinkTelemetrySource;
}

/** What a report says besides its origin. */
type FactsOf<Kind> = Kind extends LinkRecord ? Omit<Kind, keyof RecordOrigin> : never;
type Facts = FactsOf<LinkRecord>;

export function createLinkTelemetry({ clock, http, file, newLinkId, phone, source }: LinkTelemetryDeps) {
  /** Rises when the owner or the user's choice to report changes, and at the end. */
  let generation = 0;
  let network: LinkNetwork = { type: 'unknown', vpn: 'unknown', ipv6: 'unknown' };
  let scenario: string | undefined;
  let deviceHash: Promise<string | null> | undefined;
  let known = { owner: '', digest: '' };

  const owner = (): string => {
    const current = source.owner();
    if (current !== known.owner) known = { owner: current, digest: digestOwner(current) };
    return known.digest;
  };
  const isPrivate = (label: string) => hasInOwner(label, source.owner());
  const readDeviceHash = async (): Promise<string | null> => {
    const asked = (deviceHash ??= source.deviceId().then(
      (id) => (id === null ? null : digestDevice(id)),
      () => null,
    ));
    const hash = await asked;
    // The next report asks again.
    if (hash === null && deviceHash === asked) deviceHash = undefined;
    return hash;
  };

  const queue = createLinkQueue(file, isPrivate);
  const alarm = createAlarm(clock, () => {
    wake();
  });
  const ask = createLinkService(http, clock);
  const uploads = createLinkUploads({ clock, queue, ask, credentials: source.credentials, owner, alarm });
  const flush = () => {
    uploads.flush().catch(() => undefined);
  };

  const report = async (ts: number, facts: Facts): Promise<void> => {
    const current = owner();
    if (current === '' || !queue.enabled) return;
    const begun = generation;
    const hash = await readDeviceHash();
    if (hash === null || generation !== begun || owner() !== current) return;
    const origin = { event_id: newLinkId('e'), end: 'phone', ts, ...phone, device_hash: hash, ...present({ scenario }) };
    const record: unknown = { ...origin, ...facts };
    if (!isLinkRecord(record)) return;
    queue.add(record, current);
    if (queue.length >= LINK_FLUSH_COUNT) flush();
    else alarm.set(FLUSH_AFTER_MS);
  };
  const reportLater = (ts: number, facts: Facts) => {
    report(ts, facts).catch(() => undefined);
  };

  const attempts = createLinkAttempts({
    clock,
    newLinkId,
    owner,
    network: () => network,
    path: source.path,
    report: reportLater,
    wakeAfter: alarm.set,
  });

  const traffic = createTrafficWindow();
  let trafficOwner = '';
  const rollTraffic = (end: number) => {
    const counted = traffic.close(end);
    if (counted === undefined || trafficOwner !== owner()) return;
    const { ts, ...facts } = counted;
    reportLater(ts, { kind: 'traffic', ...facts });
  };
  /** No window reaches from one hour into the next. */
  const keepHours = (now: number) => {
    const hour = startOfHour(now);
    if (traffic.startedAt !== undefined && traffic.startedAt < hour) rollTraffic(hour);
  };

  const wake = () => {
    if ((attempts.timeLeft() ?? 1) <= 0) attempts.end('window');
    const left = attempts.timeLeft();
    if (left !== undefined) alarm.set(Math.max(SHORTEST_WAIT_MS, left));
    keepHours(clock.wall());
    flush();
  };

  /** What was begun for an owner, or under another choice, is not reported any more. */
  const startOver = () => {
    generation++;
    traffic.clear();
    uploads.stop();
  };
  const endOwnerWatch = source.subscribeOwner(() => {
    startOver();
    deviceHash = undefined;
    scenario = undefined;
    attempts.ownerChanged();
  });

  return {
    onForeground(): void {
      alarm.set(FLUSH_ON_RETURN_AFTER_MS);
    },
    onBackground(): void {
      attempts.end('background');
      rollTraffic(clock.wall());
    },
    dispose(): void {
      endOwnerWatch();
      startOver();
      attempts.discard();
      alarm.clear();
    },
    calls: {
      ...attempts.calls,
      noteLinkNetwork(facts: LinkNetwork): void {
        network = facts;
      },
      noteLinkTraffic(transport: TrafficRoute | 'dc', dir: TrafficDirection, category: string, bytes: number): void {
        if (queue.knownOff || !(bytes >= 0 && Number.isFinite(bytes))) return;
        const now = clock.wall();
        keepHours(now);
        // Another owner has the window cleared.
        if (traffic.startedAt === undefined) trafficOwner = owner();
        traffic.add(transport === 'dc' ? attempts.dataChannelRoute() : transport, dir, category, bytes, now);
      },
      isLinkTelemetryEnabled: () => queue.enabled,
      /** Off also forgets what was not sent yet. */
      setLinkTelemetryEnabled(enabled: boolean): void {
        if (queue.setEnabled(enabled)) {
          startOver();
          attempts.discard();
        }
        if (!enabled) alarm.clear();
      },
      linkScenario: () => scenario,
      /** Answers the label as it is reported; nothing when there is none, or when it would tell who the user is. */
      setLinkScenario(text: string): string | undefined {
        scenario = isPrivate(text) ? undefined : normalizeLinkScenario(text);
        return scenario;
      },
    },
  };
}
export type LinkTelemetry = ReturnType<typeof createLinkTelemetry>;
