import type { Camera, CameraAccess } from './port';

const refused: CameraAccess = { granted: false, mayAsk: false };

export const camera: Camera = {
  async access() {
    // Pages from an unsafe place have no cameras.
    if (!('mediaDevices' in navigator)) return refused;
    const devices = await navigator.mediaDevices.enumerateDevices();
    if (!devices.some(({ kind }) => kind === 'videoinput')) return refused;
    const { state } = await navigator.permissions.query({ name: 'camera' });
    return { granted: state === 'granted', mayAsk: state === 'prompt' };
  },
  async ask() {
    try {
      const stream = await navigator.mediaDevices.getUserMedia({ video: true });
      for (const track of stream.getTracks()) track.stop();
      return { granted: true, mayAsk: false };
    } catch {
      return refused;
    }
  },
};
