// Icons of mini apps as the phone keeps them.
import { fieldsOf, isName, isText, listOf } from '../../../../lib/json';
import type { AppIcon } from '../../control-plane/clients/model/mini-app-records';
import type { RuntimeData } from '../../control-plane/core/state';

type Icons = RuntimeData['appIcons'];

/** A larger one is asked for again: it would hold up every start. */
const LARGEST = 60_000;

export const rowsOfIcons = (icons: Icons): readonly unknown[] =>
  Object.entries(icons).filter(([, { icon }]) => icon === null || (icon.kind === 'svg' ? icon.xml : icon.uri).length <= LARGEST);

/** Null for an app that has none, undefined for what is no icon. */
function iconOf(value: unknown): AppIcon | null | undefined {
  if (value === null) return null;
  const { kind, xml, uri } = fieldsOf(value);
  if (kind === 'svg' && isText(xml)) return { kind, xml };
  return kind === 'image' && isText(uri) && uri.startsWith('data:image/') ? { kind, uri } : undefined;
}

export function keptIcons(rows: readonly unknown[]): Icons {
  const icons = rows.flatMap((row) => {
    const [id, entry] = listOf(row);
    const { version, icon } = fieldsOf(entry);
    const known = iconOf(icon);
    return isName(id) && isText(version) && known !== undefined ? [[id, { version, icon: known }] as const] : [];
  });
  return Object.fromEntries(icons);
}
