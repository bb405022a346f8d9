import { View } from 'react-native';
import type { SessionExtras } from '../../../features/control-plane/sessions/model/rows/chat-row';
import { ExtrasLine, NothingHere } from './ExtrasLine';
import { extrasTexts as texts } from './texts';

/** What waits until the present turn ends: first what the computer has, then what is still on its way there. */
export function QueueList({ extras: { queuedEngineItems, queued } }: { readonly extras: SessionExtras }) {
  if (queuedEngineItems.length + queued.length === 0) return <NothingHere>{texts.noQueue}</NothingHere>;
  return (
    <View>
      {queuedEngineItems.map(({ id, text }, place) => (
        <ExtrasLine key={id} icon="clock" tag={texts.waits} first={place === 0}>
          {text}
        </ExtrasLine>
      ))}
      {queued.map((text, place) => (
        <ExtrasLine key={`${place} ${text}`} icon="clock" tag={texts.isSending} first={place + queuedEngineItems.length === 0}>
          {text}
        </ExtrasLine>
      ))}
    </View>
  );
}
