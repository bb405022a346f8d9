import { SheetMenu } from '../status/SheetMenu';
import { menuTexts as texts, requestTexts } from './texts';
import type { Peer } from './use-peer';

interface TalkMenuProps {
  readonly peer: Peer;
  /** With the user's own computer there is nothing to ask for, and nobody to part from. */
  readonly isOwn: boolean;
  readonly onRequest: () => void;
  readonly onShare: () => void;
  readonly onOpenProfile: () => void;
  readonly onEnd: (how: 'remove' | 'block') => void;
  readonly onClose: () => void;
}

export function TalkMenu({ peer, isOwn, onRequest, onShare, onOpenProfile, onEnd, onClose }: TalkMenuProps) {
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
              {
                key: 'delete-friend',
                label: texts.remove,
                icon: 'user-x',
                danger: true,
                onPress() {
                  onEnd('remove');
                },
              },
              {
                key: 'block',
                label: texts.block,
                icon: 'slash',
                danger: true,
                onPress() {
                  onEnd('block');
                },
              },
            ]
      }
    />
  );
}
