import { useEffect } from 'react';
import { useCore } from './app-core';

/** Names a modal while it is open, for whoever has to explain a screen that stood still. */
export function useOpenModal(name: string, open = true): void {
  const { registerModal } = useCore().diagnostics.forensics;
  useEffect(() => {
    registerModal(name, open);
    return () => {
      registerModal(name, false);
    };
  }, [registerModal, name, open]);
}
