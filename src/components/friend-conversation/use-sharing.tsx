import { useState } from 'react';
import type { OwnComputer } from '../../features/friends/read-computers';
import { showDialog } from '../../platform/dialog';
import { useOrvoStore } from '../shell/app-core';
import { MobileDeviceAuthModal, type ShareWishes } from './MobileDeviceAuthModal';
import { requestTexts } from './texts';
import type { Peer } from './use-peer';
import type { useTalk } from './use-talk';

/** Which computers a friend is about to get, and for which request. */
interface Offer {
  readonly computers: readonly OwnComputer[];
  readonly request?: string;
}

/** Opens computers to a friend: `offer` begins, in a sheet that the page draws. */
export function useSharing({ computers: own, again }: Pick<ReturnType<typeof useTalk>, 'computers' | 'again'>, peer: Peer) {
  const connectedTo = useOrvoStore((state) => state.runtimeConfig.deviceId);
  const [offered, offer] = useState<Offer | null>(null);
  const [wishes, setWishes] = useState<ShareWishes>({ duration: 'permanent', phone: '' });
  const sheet = offered !== null && (
    <MobileDeviceAuthModal
      key={connectedTo}
      peer={peer}
      selectedDevices={offered.computers}
      request={offered.request}
      wishes={wishes}
      onWish={(wish) => {
        setWishes((now) => ({ ...now, ...wish }));
      }}
      onClose={() => {
        offer(null);
      }}
      onAuthorized={(opened) => {
        // The computer decides what it opens: nobody is told of another one.
        const named = own.filter(({ deviceId }) => opened.includes(deviceId));
        const names = (named.length > 0 ? named : offered.computers).map(({ name }) => name);
        offer(null);
        showDialog(requestTexts.shared(names));
        void again();
      }}
    />
  );
  return { offer, sheet };
}
