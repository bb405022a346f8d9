import { useEffect, useEffectEvent, useState, type ReactNode } from 'react';
import { Image, type ImageProps } from 'react-native';
import { MOST_POINTS } from '../../../../lib/most-drawn';
import type { PictureWish } from './drawable';
import { useDrawable } from './use-drawable';

interface PictureProps extends Omit<ImageProps, 'source' | 'onError'>, Partial<PictureWish> {
  readonly uri: string;
  /** Stands there until the picture can be drawn, or for good. */
  readonly fallback?: ReactNode;
  /** It cannot be shown, or would take more than anybody could bear: a short file may hold gigabytes. */
  readonly onError?: (isTooLarge: boolean) => void;
}

/** A picture that somebody else has made. The view around it has its size. */
export function Picture({ uri, headers, most = MOST_POINTS, isChosen = false, fallback = null, onError, ...image }: PictureProps) {
  const drawable = useDrawable({ uri, headers, most, isChosen });
  const [broken, setBroken] = useState<string | null>(null);
  const state = broken === uri ? 'broken' : drawable;
  const refusal = typeof state === 'string' ? state : null;
  const tell = useEffectEvent((isTooLarge: boolean) => onError?.(isTooLarge));
  useEffect(() => {
    if (refusal !== null) tell(refusal === 'too-large');
  }, [refusal, uri]);
  if (state === null || typeof state === 'string') return fallback;
  return (
    <Image
      {...image}
      source={{ uri: state.address, headers }}
      onError={() => {
        setBroken(uri);
      }}
    />
  );
}
