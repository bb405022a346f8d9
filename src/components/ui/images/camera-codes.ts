// Writing codes for cameras and reading them takes the same library, so the browser gets both together.
export { default as QrScannerView } from '../../../platform/camera/QrScannerView';
export { qrCodePng } from './qr-code';
export { QrCode } from './QrCode';
