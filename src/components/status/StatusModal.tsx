import { createContext, useContext } from 'react';
import { Modal, type ModalProps } from 'react-native';
import { useBackButton } from '../../platform/back-button';
import { StatusHost } from './StatusHost';

const Depth = createContext(0);

interface StatusModalProps extends Omit<ModalProps, 'onRequestClose'> {
  /** The user wants to go back. Without it a modal stays until something else ends it. */
  readonly onRequestClose?: (() => void) | undefined;
}

/** The modal of every sheet and dialog: the app's notices stay visible above what it shows. */
export function StatusModal({ children, onRequestClose, ...modal }: StatusModalProps) {
  const depth = useContext(Depth) + 1;
  const { visible = true } = modal;
  useBackButton(visible ? onRequestClose : undefined);
  return (
    <Modal {...modal} onRequestClose={() => onRequestClose?.()}>
      <Depth value={depth}>{children}</Depth>
      <StatusHost modal active={visible} depth={depth} />
    </Modal>
  );
}
