// What a mini app's page reports of itself. Nobody answers it.
import { isRecord, isText, type JsonRecord, listOf } from '../../../../lib/json';
import type { Core } from '../../control-plane/runtime/core';
import type { Ask } from '../../control-plane/runtime/services';
import { type AppPageData, snapshotPageState } from '../../control-plane/storage/model/app-page-state';
import { TOUCHED } from '../page-scripts';
import type { BackRequests } from './back-requests';
import type { BridgeEnvelope, PageDocument } from './page-document';

interface PageReportsDeps {
  readonly id: string;
  readonly owner: string;
  readonly back: BackRequests;
  readonly isInFront: () => boolean;
  readonly isOver: () => boolean;
  readonly onTouch: () => void;
  readonly onPlace: (pageId: string) => void;
  readonly onExit: () => void;
}

export function createPageReports(core: Core, ask: Ask<'appMail'>, deps: PageReportsDeps) {
  const { clock, log } = core;
  const { diagnostics, storage } = core.deps;
  const { id, owner, back, isInFront, isOver, onTouch, onPlace, onExit } = deps;
  /** Undefined until it has been read. */
  let place: AppPageData | null | undefined;

  let isSaving = false;
  /** Of what comes while one is being written only the last follows: a page may report without pause, and others write, too. */
  const save = async () => {
    if (isSaving) return;
    isSaving = true;
    for (let saved: typeof place; place && saved !== place;) {
      saved = place;
      await storage
        .saveAppPageState(id, place.pageId, place, owner, () => !isOver())
        .catch(() => {
          if (!isOver()) log('probe', '应用页位尚未保存，保留旧记录', false);
        });
    }
    isSaving = false;
  };
  const remember = (said: JsonRecord, state: unknown) => {
    const { pageId, path, navigation } = said;
    if (!isText(pageId) || pageId === '') return;
    const pageState = state === undefined ? undefined : snapshotPageState(state);
    if (pageState === null) {
      log('app', '页态超过 8192 B 或不可序列化，保留上一份合法快照', false);
      return;
    }
    const kept = { ...(isText(path) ? { path } : {}), ...(pageState === undefined ? {} : { pageState }), navigation };
    place = { pageId, at: clock.wall(), ...kept } as AppPageData;
    void save();
  };
  const stateIn = (said: JsonRecord) => (isRecord(said['pageState']) ? said['pageState'] : undefined);

  const reports = new Map<string, (said: JsonRecord, from: PageDocument) => void>([
    [TOUCHED, onTouch],
    [
      'intentAck',
      ({ ids, gen }, { number }) => {
        if (gen === number) ask.appMail.acknowledgeIntents(id, listOf(ids), number);
      },
    ],
    [
      'pageChange',
      (said) => {
        const { pageId, navigation } = said;
        if (isText(pageId) && pageId !== '') onPlace(pageId);
        remember(said, stateIn(said));
        // A page without a way of its own has answered by moving.
        if (navigation === undefined) back.answered();
      },
    ],
    [
      'navBack',
      ({ requestId }) => {
        if (isInFront()) back.answered(requestId);
      },
    ],
    [
      'navExit',
      (said) => {
        if (!isInFront() || !back.answered(said['requestId'])) return;
        remember(said, stateIn(said));
        onExit();
      },
    ],
    [
      'pageState',
      (said) => {
        if (typeof said['state'] === 'object' && said['state'] !== null) remember(said, said['state']);
      },
    ],
    [
      'scStats',
      ({ stats }) => {
        diagnostics.apps.noteAppCache(id, stats);
      },
    ],
    [
      'pageError',
      ({ message }) => {
        log('app', `页内异常 ${id}: ${isText(message) ? message : 'page_error'}`, false);
      },
    ],
  ]);

  return {
    /** Where the user left the app is known afterwards. */
    async ready(): Promise<void> {
      if (place === undefined) place = await storage.loadAppPageState(id, owner);
    },
    /** Where the user is in the app now. */
    place: () => place ?? null,
    /** False for a call, which wants an answer. */
    hear({ method, params }: BridgeEnvelope, from: PageDocument): boolean {
      const report = reports.get(method);
      report?.(params, from);
      return report !== undefined;
    },
  };
}
