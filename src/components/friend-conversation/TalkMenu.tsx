import { isAbort } from '../../../lib/coded-error';
import { showDialog } from '../../platform/dialog';
import { friendsErrorMessage } from '../friends/words';
import { useOrvoStore } from '../shell/app-core';
import { SheetMenu } from '../status/SheetMenu';
import { menuTexts as texts, requestTexts, talkTexts } from './texts';
import type { Peer } from './use-peer';

interface TalkMenuProps {
  readonly peer: Peer;
  /** With the user's own computer there is nothing to ask for, and nobody to part from. */
  readonly isOwn: boolean;
  readonly onRequest: () => void;
  readonly onShare: () => void;
  readonly onOpenProfile: () => void;
  /** There is nobody to talk to any more. */
  readonly onLeave: () => void;
  readonly onClose: () => void;
}

const endings = {
  remove: { title: texts.remove, question: texts.removeQuestion, answer: texts.removeAnswer, done: texts.removed },
  block: { title: texts.blockTitle, question: texts.blockQuestion, answer: texts.block, done: texts.blocked },
} as const;

export function TalkMenu({ peer, isOwn, onRequest, onShare, onOpenProfile, onLeave, onClose }: TalkMenuProps) {
  const friendCommand = useOrvoStore((state) => state.friendCommand);
  const end = (how: keyof typeof endings) => () => {
    const { title, question, answer, done } = endings[how];
    const act = async () => {
      try {
        await friendCommand(how, { peer: peer.id });
        showDialog({ title: texts.done, message: done });
        onLeave();
      } catch (error) {
        if (!isAbort(error)) showDialog({ title: talkTexts.failedAction, message: friendsErrorMessage(error) });
      }
    };
    const buttons = [
      { text: requestTexts.cancel, style: 'cancel' },
      { text: answer, style: 'destructive', onPress: () => void act() },
    ] as const;
    showDialog({ title, message: question(peer.shownName), buttons });
  };
  const profile = { key: 'profile', label: texts.profile, icon: 'user', onPress: onOpenProfile } as const;
  return (
    <SheetMenu
      title={peer.shownName}
      onClose={onClose}
      actions={
        isOwn
          ? [profile]
          : [
              { key: 'request-device', label: requestTexts.request, icon: 'shield', onPress: onRequest },
              { key: 'share-device', label: requestTexts.share, icon: 'share', onPress: onShare },
              profile,
              { key: 'delete-friend', label: texts.remove, icon: 'user-x', danger: true, onPress: end('remove') },
              { key: 'block', label: texts.block, icon: 'slash', danger: true, onPress: end('block') },
            ]
      }
    />
  );
}
