import type { ReactNode } from 'react';
import { SvgXml } from 'react-native-svg';
import { safeAskSvg } from '../../../features/control-plane/prompts/model/ask/ask-svg';
import { isQuickSvg } from '../../../features/control-plane/prompts/model/ask/quick-svg';

/**
 * An SVG that somebody else wrote, drawn over the whole of its place. `fallback` stands there when it cannot be drawn, or holds more than
 * a drawing: on the phone every attribute becomes a property of a view, and every address in it is fetched.
 */
export function SvgDocument({ xml, fallback }: { readonly xml: string; readonly fallback: ReactNode }) {
  if (!safeAskSvg(xml) || !isQuickSvg(xml)) return fallback;
  return <SvgXml xml={xml} width="100%" height="100%" fallback={<>{fallback}</>} onError={() => undefined} />;
}
