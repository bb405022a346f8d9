import { CameraView } from 'expo-camera';
import { StyleSheet } from 'react-native';
import type { QrScanner } from './port';

const QrScannerView: QrScanner = ({ onCode }) => (
  <CameraView
    facing="back"
    barcodeScannerSettings={{ barcodeTypes: ['qr'] }}
    onBarcodeScanned={({ data }) => {
      onCode(data);
    }}
    style={StyleSheet.absoluteFill}
  />
);
export default QrScannerView;
