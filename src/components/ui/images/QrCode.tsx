import { DARK, qrCodePath } from './qr-code';
import { Path, Svg } from './svg';

/** A code for another phone's camera. */
export function QrCode({ value, size }: { readonly value: string; readonly size: number }) {
  const code = qrCodePath(value);
  return (
    <Svg width={size} height={size} viewBox={`0 0 ${code.size} ${code.size}`} aria-hidden>
      {/* The thin line closes the seams between squares, which would show as a grey grid. */}
      <Path d={code.path} fill={DARK} stroke={DARK} strokeWidth={0.08} />
    </Svg>
  );
}
