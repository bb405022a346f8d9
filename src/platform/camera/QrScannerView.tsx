import { CameraView } from 'expo-camera';
import { StyleSheet } from 'react-native';
import type { QrScanner } from './port';

const QrScannerView: QrScanner = ({ onCode }) => (
  <CameraView
    facing="back"
    barcodeScannerSettings={{ barcodeTypes: ['qr'] }}
    // What is meant for people to read may leave something out.
    onBarcodeScanned={({ data, raw = data }) => {
      onCode(raw);
    }}
    style={StyleSheet.absoluteFill}
  />
);
export default QrScannerView;
