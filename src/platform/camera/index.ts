import type { PermissionResponse } from 'expo-camera';
import type { Camera, CameraAccess } from './port';

const manager = async () => (await import('expo-camera')).Camera;
const accessOf = ({ granted, canAskAgain }: PermissionResponse): CameraAccess => ({ granted, mayAsk: canAskAgain });

export const camera: Camera = {
  access: async () => accessOf(await (await manager()).getCameraPermissionsAsync()),
  ask: async () => accessOf(await (await manager()).requestCameraPermissionsAsync()),
};
