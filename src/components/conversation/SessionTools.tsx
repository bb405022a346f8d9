import { useState } from 'react';
import { Keyboard } from 'react-native';
import type { DraftSelection } from '../../features/control-plane/prompts/model/draft-selection';
import type { StopSubagent } from '../conversation-rows/tools/use-stopping';
import { ExtrasSheet } from '../conversation-sheets/extras/ExtrasSheet';
import { SessionModelSheet } from '../models/SessionModelSheet';
import { useOrvoStore } from '../shell/app-core';
import { ConversationTools, type BehindTools } from './ConversationTools';
import { sessionToolbarVisibility } from './signs';
import { UsageDetailSheet } from './UsageDetailSheet';

interface SessionToolsProps {
  readonly id: string;
  readonly selection: DraftSelection;
  readonly isBusy: boolean;
  readonly onStopSubagent: StopSubagent | undefined;
  /** Hears why a choice did not become true. */
  readonly onFailure: (text: string) => void;
}

/** The tools above a session that is live, and what each of them opens. What a sign has opened goes with it. */
export function SessionTools({ id, selection, isBusy, onStopSubagent, onFailure }: SessionToolsProps) {
  const extras = useOrvoStore((state) => state.activeSessionExtras);
  const usage = useOrvoStore((state) => state.activeUsageLine);
  const [bottom, setBottom] = useState(0);
  const [opened, setOpened] = useState<BehindTools | null>(null);
  if (opened !== null && opened !== 'models' && !sessionToolbarVisibility(extras, usage)[opened]) setOpened(null);
  const close = () => {
    setOpened(null);
  };
  return (
    <>
      <ConversationTools
        model={selection.model?.modelId}
        extras={extras}
        usage={usage}
        isBusy={isBusy}
        onOpen={(what) => {
          Keyboard.dismiss();
          setOpened(what);
        }}
        onLayout={({ nativeEvent: { layout } }) => {
          setBottom(layout.y + layout.height);
        }}
      />
      <ExtrasSheet
        kind={opened === 'usage' || opened === 'models' ? null : opened}
        extras={extras}
        onStop={onStopSubagent}
        onClose={close}
      />
      {opened === 'usage' && usage !== null && (
        <UsageDetailSheet
          line={usage}
          speedOf={{ sessionId: id, model: selection.model, subagents: extras.subagents }}
          top={bottom}
          onClose={close}
        />
      )}
      <SessionModelSheet sessionId={id} {...selection} open={opened === 'models'} onClose={close} onFailure={onFailure} />
    </>
  );
}
