// How an app's icon is shown, as the computer delivers it.
import { fieldsOf, isText } from '../../../../lib/json';
import { decodeBase64 } from '../../../../shared/mobile-net-core/base64';
import type { AppIcon } from '../../control-plane/clients/model/mini-app-records';

/** Null for what is no picture. */
export function classifyExtIcon(payload: unknown): AppIcon | null {
  const { contentType, dataBase64 } = fieldsOf(payload);
  if (!isText(dataBase64) || dataBase64 === '') return null;
  const type = isText(contentType) ? contentType.toLowerCase() : '';
  if (!type.includes('svg'))
    return type === '' || type.startsWith('image/') ? { kind: 'image', uri: `data:${type || 'image/png'};base64,${dataBase64}` } : null;
  try {
    const xml = new TextDecoder('utf-8', { fatal: true }).decode(decodeBase64(dataBase64));
    return xml.trimStart().startsWith('<') ? { kind: 'svg', xml } : null;
  } catch {
    return null;
  }
}
