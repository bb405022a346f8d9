import { createContext, useContext } from 'react';
import { Modal, type ModalProps } from 'react-native';
import { StatusHost } from './StatusHost';

const Depth = createContext(0);

/** The modal of every sheet and dialog: the app's notices stay visible above what it shows. */
export function StatusModal({ children, ...modal }: ModalProps) {
  const depth = useContext(Depth) + 1;
  return (
    <Modal {...modal}>
      <Depth value={depth}>{children}</Depth>
      <StatusHost modal active={modal.visible !== false} depth={depth} />
    </Modal>
  );
}
