import { useEffect, useState } from 'react';
import { fieldsOf } from '../../../lib/json';
import { isSameModel } from '../../../shared/agent-contract/home-defaults';
import type { ModelSelection } from '../../../shared/agent-contract/mobile-sync/catalog';
import { canStartAutomaticRead } from '../../features/control-plane/connection/model/how-connected';
import { parseSessionModelRef } from '../../features/control-plane/sessions/model/state/listed-metadata';
import { useOrvoStore } from '../shell/app-core';
import { modelTexts as texts } from './texts';

/** What the computer says of the model that a session runs with, asked while somebody looks. */
export function useSessionCapabilities(sessionId: string, model: ModelSelection | null, isWanted: boolean) {
  const read = useOrvoStore((state) => state.readSessionCapabilities);
  const canRead = useOrvoStore(canStartAutomaticRead);
  const [runtime, setRuntime] = useState<unknown>(null);
  const name = model === null ? null : `${model.providerId}/${model.modelId}`;
  useEffect(() => {
    if (!isWanted || !canRead) return undefined;
    const asked = new AbortController();
    read(sessionId, asked.signal).then(
      (reply) => {
        if (!asked.signal.aborted) setRuntime(reply);
      },
      // The catalogue knows the model too.
      () => undefined,
    );
    return () => {
      asked.abort();
    };
  }, [sessionId, name, isWanted, canRead, read]);
  return { runtime, context: contextOf(runtime, model) };
}

const isSize = (value: unknown): value is number => typeof value === 'number' && value > 0;

/** Keeps its line while nothing is known. */
function contextOf(runtime: unknown, model: ModelSelection | null): string {
  const { source, model: running, contextWindow, maxContextWindow } = fieldsOf(runtime);
  if (source !== 'native' || !isSize(contextWindow) || !isSameModel(parseSessionModelRef(running), model)) return '\u00a0';
  return texts.context(contextWindow.toLocaleString(), isSize(maxContextWindow) ? maxContextWindow.toLocaleString() : null);
}
