import { StyleSheet, View } from 'react-native';
import { makeStyles } from '../../../theme/make-styles';
import { lazyPart } from '../../shell/lazy-part';
import { createMotion } from '../../ui/motion/create-motion';
import { useReducedMotion } from '../../ui/motion/use-reduced-motion';

const QrScannerView = lazyPart(async () => ({ default: (await import('../../ui/images/camera-codes')).QrScannerView }));

const FRAME = 216;
const SHADE = 200;
const WAY = 196;
const Sweep = createMotion({ ms: 2600, frames: [{ translateY: 0 }, { translateY: WAY }] });
const corners = ['topLeft', 'topRight', 'bottomLeft', 'bottomRight'] as const;

interface ScanViewProps {
  /** Otherwise only the frame is left, faint. */
  readonly running: boolean;
  /** Whether there is a picture to look at. */
  readonly camera: boolean;
  readonly onCode: (text: string) => void;
}

/** The camera's picture with a frame for the code, and a line that sweeps down in it. */
export function ScanView({ running, camera, onCode }: ScanViewProps) {
  const styles = useStyles();
  const still = useReducedMotion();
  return (
    <>
      {running && camera && <QrScannerView onCode={onCode} />}
      <View style={[styles.centre, !running && styles.faint]}>
        <View style={styles.frame}>
          {running && <View style={styles.shade} />}
          {corners.map((corner) => (
            <View key={corner} style={[styles.corner, styles[corner]]} />
          ))}
          {running && <Sweep style={[styles.line, still && styles.resting]}>{null}</Sweep>}
        </View>
      </View>
    </>
  );
}

const useStyles = makeStyles(({ colors, radius }) => ({
  centre: {
    ...StyleSheet.absoluteFill,
    alignItems: 'center',
    justifyContent: 'center',
    pointerEvents: 'none',
  },
  faint: { opacity: 0.28 },
  frame: { width: FRAME, height: FRAME },
  // One view with a very thick border, so that its opening keeps round corners.
  shade: {
    position: 'absolute',
    top: -SHADE,
    right: -SHADE,
    bottom: -SHADE,
    left: -SHADE,
    borderWidth: SHADE,
    borderRadius: SHADE + radius.xl,
    borderColor: 'rgba(5,5,8,0.5)',
  },
  corner: { position: 'absolute', width: 30, height: 30, borderColor: '#FFFFFF' },
  topLeft: { top: 0, left: 0, borderTopWidth: 3, borderLeftWidth: 3, borderTopLeftRadius: radius.xl },
  topRight: { top: 0, right: 0, borderTopWidth: 3, borderRightWidth: 3, borderTopRightRadius: radius.xl },
  bottomLeft: { bottom: 0, left: 0, borderBottomWidth: 3, borderLeftWidth: 3, borderBottomLeftRadius: radius.xl },
  bottomRight: { bottom: 0, right: 0, borderBottomWidth: 3, borderRightWidth: 3, borderBottomRightRadius: radius.xl },
  line: { position: 'absolute', top: 10, left: 10, right: 10, height: 2, borderRadius: 1, backgroundColor: colors.accentBright },
  resting: { top: 10 + WAY / 2 },
}));
