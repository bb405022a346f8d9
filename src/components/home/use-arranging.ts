import { useState } from 'react';
import { useBackButton } from '../../platform/back-button';
import { useCore, useOrvoStore } from '../shell/app-core';

/** While the favourite apps are arranged, the page holds still for them. */
export function useArranging(isVisible: boolean) {
  const { store } = useCore();
  const dragging = useOrvoStore((state) => state.railDragging);
  const arranging = useOrvoStore((state) => state.favEditing);
  const setArranging = useOrvoStore((state) => state.setFavEditing);
  const [isFree] = useState(() => () => !store.getState().railDragging);
  const endArranging = () => {
    setArranging(false);
  };
  useBackButton(arranging && isVisible ? endArranging : undefined);
  return {
    dragging,
    arranging,
    endArranging,
    /** Asked at the touch: no app is being dragged. */
    isFree,
  };
}
