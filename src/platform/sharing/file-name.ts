import { firstUnits } from '../../../lib/cut-text';
import { showUnseen } from '../../../lib/show-unseen';

/** A file system takes 255 bytes, and a sign may have four of them. */
const MOST = 60;

/** What somebody called a file, as the name of its copy: it leads to no other folder, and keeps the ending that tells what it is. */
export function fileName(name: string): string {
  const plain = showUnseen(name)
    .replace(/[\\/:*?"<>|\s]+/g, '_')
    .replace(/^\.+/, '');
  const [ending = ''] = /\.[\w-]{1,12}$/.exec(plain) ?? [];
  return `${firstUnits(plain.slice(0, plain.length - ending.length), MOST) || 'file'}${ending}`;
}
