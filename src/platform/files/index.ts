import * as fileSystem from 'expo-file-system';
import { createDeviceFiles, type FileSystem } from './create-device-files';

// One of the two type checks reads the package's types for the browser, which lack all this.
export const files = createDeviceFiles(fileSystem as unknown as FileSystem);
