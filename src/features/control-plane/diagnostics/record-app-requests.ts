// Hands the calls of mini apps to the phone's tracing, where it lets testers look on: how long each took, and over which roads.
import { present } from '../../../../lib/json';
import { buildStampOf } from '../core/build-stamp';
import type { Core } from '../runtime/core';

const APP_CALL = /^\/agent\/ext\/[a-z\d][a-z\d._-]{0,80}\/(?:run|relay-read|data-version)$/;
const MOST_ROUTES = 4;

export function recordAppRequests({ calls, deps, onStart }: Pick<Core, 'calls' | 'deps' | 'onStart'>): void {
  const { appConfig, proofs } = deps.platform;
  const isObserved = () => {
    try {
      return proofs?.getProof().qaTracingAllowed === true;
    } catch {
      return false;
    }
  };

  onStart('request-metrics', () => {
    if (proofs === null || !isObserved()) return undefined;
    return calls.transports.registerRequestMetricObserver(({ at, ms, bytes, status, path, routes, businessOk, error }) => {
      if (!APP_CALL.test(path)) return;
      const record = {
        at,
        ms,
        bytes,
        status,
        path,
        routes: routes.filter((route) => route !== 'cloud').slice(0, MOST_ROUTES),
        build: buildStampOf(appConfig),
        ...present({ businessOk }),
        error: error !== null || businessOk === false,
      };
      proofs.recordAppRequest(JSON.stringify(record));
    });
  });
}
