import { useFocusEffect } from 'expo-router';
import { useCallback } from 'react';
import { diagnostics } from '../../features/control-plane/runtime/process-services';

const { setSurface } = diagnostics.traffic;

/** What travels while the calling page is in front is counted under this name. */
export function useSurfaceTag(surface: string): void {
  useFocusEffect(
    useCallback(() => {
      setSurface(surface);
      return () => {
        setSurface('other');
      };
    }, [surface]),
  );
}
