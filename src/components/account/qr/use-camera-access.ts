import { useEffect, useState } from 'react';
import { camera } from '../../../platform/camera';
import type { CameraAccess } from '../../../platform/camera/port';

/** Asks the user at once, and again for as long as the system would ask. */
export function useCameraAccess() {
  const [access, setAccess] = useState<CameraAccess | null>(null);
  const adopt = (reading: Promise<CameraAccess>) => {
    reading.then(setAccess, () => {
      setAccess({ granted: false, mayAsk: false });
    });
  };
  useEffect(() => {
    adopt(camera.access());
  }, []);
  useEffect(() => {
    if (access !== null && !access.granted && access.mayAsk) adopt(camera.ask());
  }, [access]);
  return {
    access,
    ask: () => {
      adopt(camera.ask());
    },
  };
}
