// Where and with what the next session would start, out of the store as it stands.
import { homeDefaultsOwnerKey, homeWorkspace, NO_HOME_DEFAULT } from '../../features/control-plane/catalog/model/home-default';
import { composerDraftKey } from '../../features/control-plane/prompts/drafts/model/draft-key';
import type { DraftSelection } from '../../features/control-plane/prompts/model/draft-selection';
import type { RuntimeState } from '../../features/control-plane/runtime/published-state';
import type { DraftContext } from '../composer/composer-editor';
import { homeMessage, type HomeMessage } from './first-message';

type HomeFacts = Pick<
  RuntimeState,
  'accountUser' | 'runtimeConfig' | 'currentWorkspacePath' | 'homeDefault' | 'pendingFirstMessage' | 'connectionState'
>;

/** The part of the store that decides. */
export const homeFactsOf = (state: HomeFacts): HomeFacts => ({
  accountUser: state.accountUser,
  runtimeConfig: state.runtimeConfig,
  currentWorkspacePath: state.currentWorkspacePath,
  homeDefault: state.homeDefault,
  pendingFirstMessage: state.pendingFirstMessage,
  connectionState: state.connectionState,
});

export interface HomeState {
  /** Empty while no workspace is known. */
  readonly workspace: string;
  /** Null while there is no computer to write to. */
  readonly draft: DraftContext | null;
  readonly message: HomeMessage | null;
  /** Null while it is not sure with what a session would start. */
  readonly selection: DraftSelection | null;
  readonly modelLabel: string | null;
  readonly modelError: string | null;
  /** The computer is about to say what the model is, or told of a new one: nothing can be sent before it answers. */
  readonly isModelAwaited: boolean;
}

export function homeStateOf(facts: HomeFacts): HomeState {
  const workspace = homeWorkspace(facts);
  const ownerKey = homeDefaultsOwnerKey(facts);
  const key = composerDraftKey(undefined, workspace);
  const draft = ownerKey === null || key === null ? null : { ownerKey, key };
  const message = homeMessage(facts.pendingFirstMessage, draft);
  const { homeDefault } = facts;
  const { status, model, thinkingLevel, error } = homeDefault.ownerKey === ownerKey ? homeDefault : NO_HOME_DEFAULT;
  const selection = { model, ...(thinkingLevel === null ? {} : { thinkingLevel }) };
  return {
    workspace,
    draft,
    message,
    selection: status === 'ready' ? selection : null,
    modelLabel: model?.modelId ?? null,
    modelError: error,
    isModelAwaited:
      status === 'saving' ||
      (draft !== null && status === 'loading' && model === null && ['connecting', 'connected'].includes(facts.connectionState)),
  };
}

/** Whether what is written now could go out. */
export const canSend = ({ draft, selection }: HomeState): boolean => draft !== null && selection !== null;
