import type { ToolIcon } from '../../../features/control-plane/sessions/model/rows/chat-row';
import { Icon } from '../../ui/Icon';
import type { IconName } from '../../ui/icon-shapes';

const glyphs: Readonly<Record<ToolIcon, IconName>> = {
  read: 'file-text',
  run: 'play',
  search: 'search',
  edit: 'edit',
  write: 'file-plus',
  checkpoint: 'bookmark',
  memory: 'database',
  subagent: 'git-branch',
  tool: 'tool',
  think: 'think',
};

export const ToolGlyph = ({ icon, size, color }: { readonly icon: ToolIcon; readonly size: number; readonly color: string }) => (
  <Icon name={glyphs[icon]} size={size} color={color} />
);
