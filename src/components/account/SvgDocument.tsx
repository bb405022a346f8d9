import type { ReactNode } from 'react';
import { SvgXml } from 'react-native-svg';

/** A picture that somebody else wrote, drawn over the whole of its place; `fallback` where that cannot be done. */
export function SvgDocument({ xml, fallback }: { readonly xml: string; readonly fallback: ReactNode }) {
  return <SvgXml xml={xml} width="100%" height="100%" fallback={<>{fallback}</>} onError={() => undefined} />;
}
