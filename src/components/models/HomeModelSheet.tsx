import type { ModelSelection } from '../../../shared/agent-contract/mobile-sync/catalog';
import { useApp } from '../shell/app-core';
import { ModelSheet } from './ModelSheet';

interface HomeModelSheetProps {
  readonly open: boolean;
  readonly onClose: () => void;
}

/** With which model the next session of the workspace starts. The home page shows what comes of a choice. */
export function HomeModelSheet({ open, onClose }: HomeModelSheetProps) {
  const model = useApp(({ homeDefault }) => homeDefault.model);
  const choose = useApp((state) => state.chooseHomeModel);
  const take = (picked: ModelSelection) => {
    onClose();
    void choose(picked);
  };
  return <ModelSheet open={open} onClose={onClose} chosen={model} onChoose={take} />;
}
