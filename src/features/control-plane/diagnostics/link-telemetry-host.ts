// The one way to link telemetry for the whole app. Whoever connects, syncs or counts may tell it anything at any time: it
// never fails, and it hands all of it to the telemetry of the generation that runs.
import type { Clock } from '../../../../lib/clock';
import { codedError } from '../../../../lib/coded-error';
import { loadStateFile, saveStateFile } from '../../../../lib/state-file';
import type { AppState } from '../../../platform/app-state/port';
import type { Files } from '../../../platform/files/port';
import type { Http } from '../../../platform/http/port';
import { createLinkService } from './link-service';
import { createLinkTelemetry, type LinkTelemetry, type LinkTelemetrySource } from './link-telemetry';
import type { NewLinkId } from './model/link-ids';
import type { LinkPhone } from './model/link-phone';
import { deleteOwnTelemetry, type TelemetryDeletion } from './own-telemetry';

interface LinkTelemetryHostDeps {
  readonly clock: Clock;
  readonly http: Http;
  readonly files: Files;
  readonly appState: AppState;
  readonly newLinkId: NewLinkId;
  readonly phone: LinkPhone;
}

type LinkCalls = LinkTelemetry['calls'];

export interface LinkTelemetryHost extends LinkCalls {
  /** Works for this generation from now on; the result ends that. */
  startLinkTelemetry(source: LinkTelemetrySource): () => void;
  deleteOwnLinkTelemetry(): Promise<TelemetryDeletion>;
}

const nothing = () => undefined;

/** Without a generation attempts are followed, but nothing is reported. */
const nobody: LinkTelemetrySource = {
  credentials: () => null,
  deviceId: () => Promise.resolve(null),
  owner: () => '',
  subscribeOwner: () => nothing,
  path: () => null,
};

export function createLinkTelemetryHost({ clock, http, files, appState, newLinkId, phone }: LinkTelemetryHostDeps): LinkTelemetryHost {
  const uri = `${files.documentDirectory}link-telemetry.json`;
  let filesReady = false;
  const file = {
    load() {
      if (!filesReady) throw codedError('files_not_ready');
      return loadStateFile(files, uri);
    },
    save(text: string) {
      saveStateFile(files, uri, text);
    },
  };
  const begin = (source: LinkTelemetrySource) => ({
    source,
    telemetry: createLinkTelemetry({ clock, http, file, newLinkId, phone, source }),
  });
  let current = begin(nobody);
  let release: () => void = nothing;

  /** What is answered when the telemetry itself fails. */
  const otherwise: { readonly [Name in keyof LinkCalls]?: () => ReturnType<LinkCalls[Name]> } = {
    isLinkTelemetryEnabled: () => true,
    recentLinkAttempts: () => [],
    startLinkRoute: () => nothing,
    linkRtcProbe: () => ({ attemptId: newLinkId('a'), now: () => 0, iceId: nothing, seg: nothing, signal: nothing, finish: nothing }),
  };
  const calls = Object.fromEntries(
    (Object.keys(current.telemetry.calls) as (keyof LinkCalls)[]).map((name) => [
      name,
      (...args: readonly never[]) => {
        try {
          return (current.telemetry.calls[name] as (...args: readonly never[]) => unknown)(...args);
        } catch {
          return otherwise[name]?.();
        }
      },
    ]),
  ) as unknown as LinkCalls;

  return {
    ...calls,
    startLinkTelemetry(source) {
      release();
      void files.ready().then(() => {
        filesReady = true;
      }, nothing);
      current.telemetry.dispose();
      const own = begin(source);
      current = own;
      const endWatch = appState.subscribe((state) => {
        if (state === 'active') own.telemetry.onForeground();
        if (state === 'background') own.telemetry.onBackground();
      });
      const end = () => {
        if (current !== own) return;
        endWatch();
        own.telemetry.dispose();
        current = begin(nobody);
      };
      release = end;
      return end;
    },
    deleteOwnLinkTelemetry: () => deleteOwnTelemetry(createLinkService(http, clock), current.source.credentials()),
  };
}
