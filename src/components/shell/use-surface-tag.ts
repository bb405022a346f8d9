import { useFocusEffect } from 'expo-router';
import { useCallback } from 'react';
import { useCore } from './app-core';

/** What travels while the calling page is in front is counted under this name. */
export function useSurfaceTag(surface: string): void {
  const { setSurface } = useCore().diagnostics.traffic;
  useFocusEffect(
    useCallback(() => {
      setSurface(surface);
      return () => {
        setSurface('other');
      };
    }, [setSurface, surface]),
  );
}
