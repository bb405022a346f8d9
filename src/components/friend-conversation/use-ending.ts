import { showDialog } from '../../platform/dialog';
import { friendsErrorMessage } from '../friends/words';
import { usePress } from '../page-work/use-press';
import { useOrvoStore } from '../shell/app-core';
import { tellFailure } from '../status/tell-failure';
import { menuTexts as texts, requestTexts, talkTexts } from './texts';
import type { Peer } from './use-peer';

const endings = {
  remove: { title: texts.remove, question: texts.removeQuestion, answer: texts.removeAnswer, done: texts.removed },
  block: { title: texts.blockTitle, question: texts.blockQuestion, answer: texts.block, done: texts.blocked },
} as const;

/** Takes leave of a friend, once the user has said yes. `onLeave`: there is nobody to talk to any more. */
export function useEnding({ id, shownName }: Peer, onLeave: () => void) {
  const friendCommand = useOrvoStore((state) => state.friendCommand);
  const { busy, press } = usePress<'end'>();
  const end = (how: keyof typeof endings) => {
    const { title, question, answer, done } = endings[how];
    const act = () =>
      press('end', () => friendCommand(how, { peer: id }), {
        done() {
          showDialog({ title: texts.done, message: done });
          onLeave();
        },
        failed(error) {
          tellFailure(error, talkTexts.failedAction, friendsErrorMessage(error));
        },
      });
    const buttons = [
      { text: requestTexts.cancel, style: 'cancel' },
      { text: answer, style: 'destructive', onPress: () => void act() },
    ] as const;
    showDialog({ title, message: question(shownName), buttons });
  };
  return { isEnding: busy !== null, end };
}
