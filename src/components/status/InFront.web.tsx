import { useEffect, useLayoutEffect, useRef } from 'react';

/** The layers of the page that hold a modal, the front one last. */
const modals: Element[] = [];

function settle(): void {
  const front = modals.at(-1);
  for (const layer of [document.getElementById('root'), ...modals]) layer?.toggleAttribute('inert', front !== undefined && layer !== front);
}

function layerOf(element: Element): Element {
  let layer = element;
  while (layer.parentElement !== null && layer.parentElement !== document.body) layer = layer.parentElement;
  return layer;
}

/** Stands in a modal: as long as it does, neither a screen reader nor the Tab key gets behind it. */
export function InFront() {
  const place = useRef<HTMLSpanElement>(null);
  const layer = useRef<Element | null>(null);
  // The modal notes where the focus is before this, and gives it back after what is done when it goes.
  useEffect(() => {
    if (place.current === null) return;
    layer.current = layerOf(place.current);
    modals.push(layer.current);
    settle();
  }, []);
  useLayoutEffect(
    () => () => {
      const at = layer.current === null ? -1 : modals.lastIndexOf(layer.current);
      if (at === -1) return;
      for (const gone of modals.splice(at, 1)) gone.removeAttribute('inert');
      settle();
    },
    [],
  );
  return <span ref={place} hidden />;
}
