import { View } from 'react-native';
import Svg, { Circle } from 'react-native-svg';
import { useTheme } from '../../theme/AppThemeProvider';
import { conversationTexts as texts } from './texts';

const SIZE = 22;
const RADIUS = 8.5;
const ROUND = 2 * Math.PI * RADIUS;
/** From here on little room is left. */
const FULL = 70;

/** How much of what the assistant can keep in mind is taken. */
export function CtxRing({ pct }: { readonly pct: number | null }) {
  const { colors } = useTheme();
  const taken = Math.min(100, Math.max(0, pct ?? 0));
  const pen = { cx: SIZE / 2, cy: SIZE / 2, r: RADIUS, fill: 'none', strokeWidth: 2.6 };
  return (
    <View
      accessible
      role="img"
      aria-label={texts.context(pct ?? 0)}
      style={{ width: 40, height: 40, marginRight: -6, alignItems: 'center', justifyContent: 'center' }}
    >
      <Svg width={SIZE} height={SIZE} viewBox={`0 0 ${SIZE} ${SIZE}`}>
        <Circle {...pen} stroke={colors.hairlineStrong} />
        {taken > 0 && (
          <Circle
            {...pen}
            stroke={taken >= FULL ? colors.warn : colors.accentBright}
            strokeLinecap="round"
            strokeDasharray={`${(ROUND * taken) / 100} ${ROUND}`}
            transform={`rotate(-90 ${SIZE / 2} ${SIZE / 2})`}
          />
        )}
      </Svg>
    </View>
  );
}
