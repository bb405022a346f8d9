import { useEffect, useState } from 'react';
import type { ModelSpeeds } from '../../features/control-plane/storage/speed-records';
import { useOrvoStore } from '../shell/app-core';

const NONE: ModelSpeeds = {};

/** How fast the models have written so far, as of now. */
export function useModelSpeeds(): ModelSpeeds {
  const read = useOrvoStore((state) => state.getAllSpeeds);
  const [speeds, setSpeeds] = useState(NONE);
  useEffect(() => {
    let isSeen = true;
    void read().then((known) => {
      if (isSeen) setSpeeds(known);
    });
    return () => {
      isSeen = false;
    };
  }, [read]);
  return speeds;
}
