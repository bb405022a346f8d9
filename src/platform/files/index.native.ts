import * as fileSystem from 'expo-file-system';
import { createDeviceFiles, type FileSystem } from './create-device-files';

export const files = createDeviceFiles(fileSystem as FileSystem<fileSystem.FileMode>);
