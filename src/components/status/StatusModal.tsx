import { createContext, useContext, useEffect, useEffectEvent, useRef, useSyncExternalStore } from 'react';
import { Modal, type ModalProps } from 'react-native';
import { PENDING_ID } from '../../features/control-plane/prompts/model/pending-first-message';
import { useBackButton } from '../../platform/back-button';
import { useAppViewPool } from '../shell/app-core';
import { useChatStatus } from './ChatStatusProvider';
import { InFront } from './InFront';
import { StatusHost } from './StatusHost';
import { TapGuard } from './TapGuard';

const ChatStatusModalDepth = createContext(0);

interface StatusModalProps extends Omit<ModalProps, 'onRequestClose'> {
  /** The user wants to go back. Without it a modal stays until something else ends it. */
  readonly onRequestClose?: (() => void) | undefined;
  /** It belongs to no page: another one in front does not close it. */
  readonly aboveAllPages?: boolean;
}

/** The modal of every sheet and dialog: the app's notices stay visible above what it shows. */
export function StatusModal({ children, onRequestClose, aboveAllPages = false, ...modal }: StatusModalProps) {
  const depth = useContext(ChatStatusModalDepth) + 1;
  const { visible = true } = modal;
  useBackButton(visible ? onRequestClose : undefined);
  useNextPage(() => {
    if (visible && !aboveAllPages) onRequestClose?.();
  });
  return (
    <Modal {...modal} onRequestClose={() => onRequestClose?.()}>
      {visible && <InFront />}
      <ChatStatusModalDepth value={depth}>{children}</ChatStatusModalDepth>
      <StatusHost modal active={visible} depth={depth} />
      {visible && <TapGuard />}
    </Modal>
  );
}

/** A first message becomes its session on the page where it is. */
const isSamePage = (before: string, now: string) =>
  before === now || (before.endsWith(`/conversation/${PENDING_ID}`) && now.includes('/conversation/'));

/** What a notice offers may lead to another page, and the computer may bring a mini app to the front: both would lie below the modal. */
function useNextPage(leave: () => void): void {
  const { registry } = useChatStatus();
  const route = useSyncExternalStore(registry.subscribe, registry.route);
  const app = useAppViewPool(({ activeId, activation }) => (activeId === null ? null : activation));
  const known = useRef({ route, app });
  const onNext = useEffectEvent(leave);
  useEffect(() => {
    const before = known.current;
    known.current = { route, app };
    if (!isSamePage(before.route, route) || (app !== null && before.app !== app)) onNext();
  }, [route, app]);
}
