import { useMemo, useState, type ReactNode } from 'react';
import { Image } from 'react-native';
import { safeAskSvg } from '../../../features/control-plane/prompts/model/ask/ask-svg';
import { isQuickSvg } from '../../../features/control-plane/prompts/model/ask/quick-svg';

/**
 * Drawn as an image, an SVG can neither run scripts nor load anything; as markup of this page it could. But it could still take minutes,
 * so it has to pass the same checks as on the phone.
 */
export function SvgDocument({ xml, fallback }: { readonly xml: string; readonly fallback: ReactNode }) {
  const isDrawn = useMemo(() => safeAskSvg(xml) && isQuickSvg(xml), [xml]);
  const uri = `data:image/svg+xml;charset=utf-8,${encodeURIComponent(xml)}`;
  const [failed, setFailed] = useState<string | null>(null);
  if (!isDrawn || failed === uri) return fallback;
  return (
    <Image
      source={{ uri }}
      resizeMode="contain"
      style={{ width: '100%', height: '100%' }}
      onError={() => {
        setFailed(uri);
      }}
    />
  );
}
