import { router } from 'expo-router';
import { useEffect, useLayoutEffect, useState, useSyncExternalStore } from 'react';
import { snapshotOwnerFromState } from '../../features/control-plane/core/snapshot-owner';
import { composerDraftKey } from '../../features/control-plane/prompts/drafts/model/draft-key';
import { appState } from '../../platform/app-state';
import { clock } from '../../platform/clock';
import { showDialog } from '../../platform/dialog';
import { pickers } from '../../platform/pickers';
import { random } from '../../platform/random';
import { useOrvoStore, useCore } from '../shell/app-core';
import { askToPay } from './ask-to-pay';
import { createBringing } from './bring-files';
import { createAttaching } from './composer-attachments';
import { createComposerEditor, scopeOf, type DraftContext, type EditorProps } from './composer-editor';
import { createPicking } from './pick-files';
import { createSender } from './send-draft';
import { composerTexts as texts } from './texts';

export interface DraftProps extends Pick<EditorProps, 'draftSelection' | 'injectText' | 'onDraftRestored'> {
  /** The session whose draft is edited when no `draftContext` is given. */
  readonly sessionId?: string;
  /** The draft to edit; null keeps the text in memory only. */
  readonly draftContext?: DraftContext | null;
}

export const openPool = (): void => {
  router.push('/heavy-pool');
};

/** One editor for as long as the composer lives. It saves when the app goes to the back, and when the composer goes away. */
export function useComposerEditor({ sessionId, draftContext, ...props }: DraftProps & Pick<EditorProps, 'focused' | 'report'>) {
  const { drafts, store } = useCore();
  const [editor] = useState(() => createComposerEditor(drafts));
  const [attaching] = useState(() => createAttaching(editor, drafts));
  const [bringing] = useState(() => createBringing(store.getState, askToPay, drafts));
  const [send] = useState(() => createSender(editor, drafts, bringing));
  const [picking] = useState(() =>
    createPicking(editor, attaching, {
      pickers,
      drafts,
      actions: store.getState,
      ...bringing,
      agree: askToPay,
      openPool,
      now: clock.wall,
      random,
    }),
  );
  const ownerKey = useOrvoStore((state) => snapshotOwnerFromState(state));
  const workspacePath = useOrvoStore((state) => state.runtimeConfig.workspacePath);

  const ownKey = composerDraftKey(sessionId, workspacePath, ownerKey);
  const ownContext = ownerKey === null || ownKey === null ? null : { ownerKey, key: ownKey };
  const context = draftContext === undefined ? ownContext : draftContext;

  useLayoutEffect(() => {
    editor.place({ ...props, context });
  });
  useLayoutEffect(
    () => () => {
      editor.leave((text) => {
        showDialog({ title: text });
      });
    },
    [editor],
  );
  const mayAttach = context !== null;
  useEffect(() => {
    if (mayAttach) void picking.recover();
  }, [picking, mayAttach]);
  useEffect(
    () =>
      appState.subscribe((name) => {
        if (name !== 'active') void editor.flush(texts.draftNotSaved);
      }),
    [editor],
  );
  const isPlacing = useSyncExternalStore(drafts.arrivals.subscribe, () => context !== null && drafts.arrivals.isExpected(context, 'files'));
  return { editor, attaching, picking, progress: bringing.progress, send, context, scope: scopeOf(context), mayAttach, isPlacing };
}
