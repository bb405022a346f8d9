// Icons of mini apps as the phone keeps them.
import { fieldsOf, isName, isText, listOf } from '../../../../lib/json';
import type { AppIcon } from '../../control-plane/clients/model/mini-app-records';
import type { RuntimeData } from '../../control-plane/core/state';

type Icons = RuntimeData['appIcons'];

/** A larger one is asked for again: it would hold up every start. */
const LARGEST = 60_000;

/** An app without an icon may have one the next time. */
export const rowsOfIcons = (icons: Icons): readonly unknown[] =>
  Object.entries(icons).filter(([, { icon }]) => icon !== null && (icon.kind === 'svg' ? icon.xml : icon.uri).length <= LARGEST);

function iconOf(value: unknown): AppIcon | null {
  const { kind, xml, uri } = fieldsOf(value);
  if (kind === 'svg' && isText(xml)) return { kind, xml };
  return kind === 'image' && isText(uri) && uri.startsWith('data:image/') ? { kind, uri } : null;
}

export function keptIcons(rows: readonly unknown[]): Icons {
  const icons = rows.flatMap((row) => {
    const [id, entry] = listOf(row);
    const { version, icon: value } = fieldsOf(entry);
    const icon = iconOf(value);
    return isName(id) && isText(version) && icon !== null ? [[id, { version, icon }] as const] : [];
  });
  return Object.fromEntries(icons);
}
