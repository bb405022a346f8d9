import { decodeQR } from 'qr/decode.js';
import { useEffect, useEffectEvent, useRef } from 'react';
import type { QrScanner } from './port';

const LOOK_EVERY_MS = 200;
/** Wide enough for a code that fills a third of the picture. */
const WIDTH = 640;

function readCode(image: ImageData): string | undefined {
  try {
    return decodeQR(image);
  } catch {
    return undefined; // none in view
  }
}

const QrScannerView: QrScanner = ({ onCode }) => {
  const video = useRef<HTMLVideoElement>(null);
  const tell = useEffectEvent(onCode);
  useEffect(() => {
    let stream: MediaStream | undefined;
    let left = false;
    const canvas = document.createElement('canvas');
    const picture = canvas.getContext('2d', { willReadFrequently: true });
    const look = () => {
      const seen = video.current;
      if (seen === null || picture === null || seen.videoWidth === 0) return;
      canvas.width = WIDTH;
      canvas.height = Math.round((WIDTH * seen.videoHeight) / seen.videoWidth);
      picture.drawImage(seen, 0, 0, canvas.width, canvas.height);
      const code = readCode(picture.getImageData(0, 0, canvas.width, canvas.height));
      if (code !== undefined) tell(code);
    };
    const timer = setInterval(look, LOOK_EVERY_MS);
    const stop = () => {
      for (const track of stream?.getTracks() ?? []) track.stop();
    };
    const start = async () => {
      stream = await navigator.mediaDevices.getUserMedia({ video: { facingMode: 'environment' } });
      if (left) stop();
      else if (video.current !== null) video.current.srcObject = stream;
    };
    // Taken away in this very moment: the picture stays dark.
    start().catch(() => undefined);
    return () => {
      left = true;
      clearInterval(timer);
      stop();
    };
  }, []);
  return (
    <video ref={video} autoPlay muted playsInline style={{ position: 'absolute', width: '100%', height: '100%', objectFit: 'cover' }} />
  );
};
export default QrScannerView;
