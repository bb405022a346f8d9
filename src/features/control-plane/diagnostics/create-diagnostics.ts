// What watches the app at work, once for the life of the process.
import type { Clock } from '../../../../lib/clock';
import type { Random } from '../../../../lib/random';
import type { AppConfig } from '../../../platform/app-config/port';
import type { AppState } from '../../../platform/app-state/port';
import type { DeviceIdentity } from '../../../platform/device-identity/port';
import type { Files } from '../../../platform/files/port';
import type { Http } from '../../../platform/http/port';
import type { NativeProofs } from '../../../platform/native-proofs/port';
import type { AccountMetering } from '../clients/account-requests';
import type { RequestMetering } from '../clients/request-metering';
import { buildStampOf } from '../core/build-stamp';
import type { StartupTiming } from '../runtime/startup-timing';
import { createAppMeter } from './app-meter';
import { createLinkTelemetryHost } from './link-telemetry-host';
import { createLinkIds } from './model/link-ids';
import { linkPhoneOf } from './model/link-phone';
import { classifyAccountPath, classifyRestPath } from './model/traffic-categories';
import { createRecoveryTraces } from './recovery-traces';
import { createSseMeter } from './sse-meter';
import { createTrafficMeter } from './traffic-meter';
import type { LogTransportEvent } from './transport-log';
import { createUiForensics } from './ui-forensics';

interface DiagnosticsDeps {
  readonly clock: Clock;
  readonly random: Random;
  readonly http: Http;
  readonly files: Files;
  readonly appState: AppState;
  readonly appConfig: AppConfig;
  readonly device: DeviceIdentity;
  readonly log: LogTransportEvent;
  readonly proofs: NativeProofs | null;
  readonly timing: StartupTiming;
}

export function createDiagnostics(deps: DiagnosticsDeps) {
  const { clock, random, http, files, appState, appConfig, device, log } = deps;
  const phone = linkPhoneOf(appConfig, device);
  const telemetry = createLinkTelemetryHost({ clock, http, files, appState, newLinkId: createLinkIds(clock, random), phone });
  const forensics = createUiForensics({ clock, log });
  const traffic = createTrafficMeter({ clock, appState, files, noteLinkTraffic: telemetry.noteLinkTraffic });
  const { recordTraffic, recordTrafficRequest, trafficRequestOwner } = traffic;
  const { reportGiantPayload } = forensics;
  /** What every call tells of itself. */
  const metering: RequestMetering & AccountMetering = {
    recordTraffic,
    recordTrafficRequest,
    trafficRequestOwner,
    reportGiantPayload,
    classifyRestPath,
    classifyAccountPath,
  };
  const traces = createRecoveryTraces({ ...deps, build: buildStampOf(appConfig), telemetry });
  return { telemetry, traces, forensics, traffic, metering, sse: createSseMeter(metering), apps: createAppMeter(clock) };
}
export type Diagnostics = ReturnType<typeof createDiagnostics>;
