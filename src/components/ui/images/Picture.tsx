import { useEffect, useEffectEvent } from 'react';
import { Image, type ImageProps } from 'react-native';
import { MOST_POINTS } from '../../../../lib/most-drawn';
import { usePictureFits } from './use-picture-fits';

interface PictureProps extends Omit<ImageProps, 'source' | 'onError'> {
  readonly uri: string;
  readonly most?: number;
  /** It cannot be shown, or has more points than anybody could bear: a short file may hold gigabytes. */
  readonly onError: (isTooLarge: boolean) => void;
}

/** A picture that somebody else has made. The view around it has its size. */
export function Picture({ uri, most = MOST_POINTS, onError, ...image }: PictureProps) {
  const fits = usePictureFits(uri, most);
  const tell = useEffectEvent(onError);
  useEffect(() => {
    if (fits === false) tell(true);
  }, [fits, uri]);
  if (fits !== true) return null;
  return (
    <Image
      {...image}
      source={{ uri }}
      onError={() => {
        onError(false);
      }}
    />
  );
}
