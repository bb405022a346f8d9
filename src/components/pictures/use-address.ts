import { useEffect, useReducer, useRef, useState } from 'react';
import { carriesFiles, roadForFiles } from '../../features/control-plane/connection/model/road-for-files';
import type { RuntimeData } from '../../features/control-plane/core/state';
import type { RegisteredImage } from '../../features/control-plane/sessions/model/projection/session-records';
import { useOrvoStore, useCore } from '../shell/app-core';
import { usePreparationNotice } from '../status/use-preparation-notice';
import { askToDownload } from './ask-to-download';
import { isDrawing, showFile, type Shown } from './picture-data';

interface Address {
  readonly found: Shown | null;
  readonly hasFailed: boolean;
  /** The picture could not be drawn. Its address may be too old: one more is asked for. */
  readonly onError: () => void;
  readonly retry: () => void;
}

/** A number for the road that files can take. It changes with each loss, even if the same road comes back; 0 while there is none. */
function createRoadNumber() {
  let road = '';
  let number = 0;
  return (state: RuntimeData): number => {
    const kind = roadForFiles(state);
    const now = carriesFiles(kind) ? `${kind} ${state.realtimeHealth === 'live'}` : '';
    if (now !== road) number++;
    road = now;
    return now === '' ? 0 : number;
  };
}

/** Under which address a picture of the computer is seen now. What failed on one road is asked for again on the next. */
export function useAddress({ assetId, mime, size }: Pick<RegisteredImage, 'assetId' | 'mime' | 'size'>, wanted: boolean): Address {
  const ask = useOrvoStore((state) => state.assetAddress);
  const fetchFile = useOrvoStore((state) => state.assetFile);
  const openOriginal = useOrvoStore((state) => state.openOriginal);
  const { store } = useCore();
  const [roadNumber] = useState(createRoadNumber);
  const road = useOrvoStore(roadNumber);
  const [result, setResult] = useState<{ readonly of: string; readonly found: Shown | null; readonly on?: number } | null>(null);
  const [attempt, again] = useReducer((count: number) => count + 1, 0);
  const hasAskedAgain = useRef(false);
  /** The user wants it, whatever way there is. */
  const isAskedFor = useRef(false);
  const hasFailed = result?.of === assetId && result.found === null;
  /** Turns anew with the first road after a failure. */
  const mayTry = !hasFailed || (road !== 0 && result.on !== road);

  useEffect(() => {
    if (!wanted || !mayTry) return undefined;
    let isWanted = true;
    const left = new AbortController();
    const on = roadNumber(store.getState());
    const find = async (): Promise<Shown> => {
      const options = { signal: left.signal, confirm: askToDownload };
      if (isAskedFor.current) return showFile(await openOriginal({ assetId, mime, size }, options), mime);
      if (isDrawing(mime)) return showFile(await fetchFile(assetId), mime);
      return { uri: await ask(assetId, mime, { anew: hasAskedAgain.current }) };
    };
    find().then(
      (found) => {
        if (isWanted) setResult({ of: assetId, found });
      },
      () => {
        if (!isWanted) return;
        // The user may have declined to pay for it: then only the user begins that again.
        isAskedFor.current = false;
        const now = roadNumber(store.getState());
        // The next road may be there before the failure on the last one is known.
        if (now !== 0 && now !== on) again();
        else setResult({ of: assetId, found: null, on });
      },
    );
    return () => {
      isWanted = false;
      left.abort();
    };
  }, [assetId, mime, size, wanted, mayTry, attempt, ask, fetchFile, openOriginal, store, roadNumber]);

  return {
    found: result?.of === assetId ? result.found : null,
    // Right after a start no road is there yet.
    hasFailed: usePreparationNotice(hasFailed, { scopeKey: assetId }),
    onError() {
      if (hasAskedAgain.current) setResult({ of: assetId, found: null, on: road });
      else {
        hasAskedAgain.current = true;
        again();
      }
    },
    retry() {
      hasAskedAgain.current = false;
      isAskedFor.current = true;
      setResult(null);
      again();
    },
  };
}
