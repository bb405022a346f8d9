import { useState, type ReactNode } from 'react';
import { Image } from 'react-native';

/** As an image it can neither run scripts nor load anything; as markup of this page it could. */
export function SvgDocument({ xml, fallback }: { readonly xml: string; readonly fallback: ReactNode }) {
  const uri = `data:image/svg+xml;charset=utf-8,${encodeURIComponent(xml)}`;
  const [failed, setFailed] = useState<string | null>(null);
  if (failed === uri) return fallback;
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
