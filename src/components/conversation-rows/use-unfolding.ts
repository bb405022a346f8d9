import { createContext, useContext, useState } from 'react';

interface Unfolding {
  /** What is open, by its row: it stays so when the row is out of sight for a while. */
  readonly opened: Set<string>;
  /** Makes a change that the reader has asked for, so that what he touched stays under his finger. */
  readonly hold: (change: () => void) => void;
}

export const UnfoldingRows = createContext<Unfolding>({
  opened: new Set(),
  hold(change) {
    change();
  },
});

/** Something in a row that opens and closes at a tap. */
export function useUnfolding(id: string): readonly [isOpen: boolean, toggle: () => void] {
  const { opened, hold } = useContext(UnfoldingRows);
  const [isOpen, setOpen] = useState(() => opened.has(id));
  return [
    isOpen,
    () => {
      if (isOpen) opened.delete(id);
      else opened.add(id);
      hold(() => {
        setOpen(!isOpen);
      });
    },
  ];
}
