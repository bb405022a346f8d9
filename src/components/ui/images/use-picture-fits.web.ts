import { useEffect, useMemo, useState } from 'react';
import { pictureFits } from './picture-fits';

/** Whether a picture may be shown; null until that is known. A browser reads the size of one without unpacking it. */
export function usePictureFits(uri: string, most: number): boolean | null {
  const isData = /^data:/i.test(uri);
  const asData = useMemo(() => isData && pictureFits(uri, most), [isData, uri, most]);
  const [known, setKnown] = useState<{ readonly uri: string; readonly fits: boolean } | null>(null);
  useEffect(() => {
    if (isData) return undefined;
    const picture = new window.Image();
    picture.onload = () => {
      setKnown({ uri, fits: picture.naturalWidth * picture.naturalHeight <= most });
    };
    // Whoever shows it hears of that, too.
    picture.onerror = () => {
      setKnown({ uri, fits: true });
    };
    picture.src = uri;
    return () => {
      picture.onload = picture.onerror = null;
    };
  }, [isData, uri, most]);
  if (isData) return asData;
  return known?.uri === uri ? known.fits : null;
}
