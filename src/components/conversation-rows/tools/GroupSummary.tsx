import { useState } from 'react';
import { useWindowDimensions, View } from 'react-native';
import type { ToolGroupStyle } from '../../../features/control-plane/catalog/model/tool-group-style';
import type { ToolGroupItem } from '../../../features/control-plane/sessions/model/rows/chat-row';
import { useTheme } from '../../../theme/AppThemeProvider';
import { makeStyles } from '../../../theme/make-styles';
import { CodeText } from '../../ui/CodeText';
import { Text } from '../../ui/Text';
import { fitGroupTokens, groupCountLabel, groupTokens, toolGroupDisplayTitle, type GroupToken } from './tool-group';
import { ToolGlyph } from './ToolGlyph';

const GLYPH = 14;
const DIGIT = 6;
/** What stands beside the icons in the headline, until that has been measured. */
const BESIDE = 150;

const widthOf = ({ count }: GroupToken) => (count > 1 ? 11 + Math.max(12, 4 + DIGIT * String(count).length) : GLYPH);

/** The gist of a run of tool calls, on one line. */
export function GroupSummary({ tools, style }: { readonly tools: readonly ToolGroupItem[]; readonly style: ToolGroupStyle }) {
  const styles = useStyles();
  const { colors } = useTheme();
  const window = useWindowDimensions();
  const [room, setRoom] = useState<number | null>(null);
  const tokens = style === 'icons' || style === 'grouped' ? groupTokens(tools, style) : [];
  if (tokens.length === 0) {
    return (
      <CodeText variant="line" tone="quiet" numberOfLines={1} style={styles.text}>
        {style === 'recent' ? toolGroupDisplayTitle(tools) : groupCountLabel(tools)}
      </CodeText>
    );
  }
  return (
    <View
      aria-label={groupCountLabel(tools)}
      style={styles.tokens}
      onLayout={({ nativeEvent }) => {
        setRoom(nativeEvent.layout.width);
      }}
    >
      {fitGroupTokens(tokens.map(widthOf), room ?? window.width - BESIDE, style === 'icons').map((place) => {
        const token = tokens[place];
        if (token === undefined) {
          return (
            <Text key={place} variant="line" tone="quiet" maxFontSizeMultiplier={1} style={styles.ellipsis}>
              …
            </Text>
          );
        }
        return (
          <View key={place} style={{ width: widthOf(token) }}>
            <ToolGlyph icon={token.icon} size={GLYPH} color={colors.text2} />
            {token.count > 1 && (
              <Text tone="quiet" maxFontSizeMultiplier={1} style={styles.count}>
                {token.count}
              </Text>
            )}
          </View>
        );
      })}
    </View>
  );
}

const useStyles = makeStyles(({ fontSize }) => ({
  text: { flexShrink: 1, minWidth: 0 },
  tokens: { flex: 1, minWidth: 0, flexDirection: 'row', alignItems: 'center', gap: 6, overflow: 'visible' },
  ellipsis: { width: GLYPH, textAlign: 'center' },
  count: {
    position: 'absolute',
    left: 11,
    top: -7,
    fontSize: fontSize.xs,
    lineHeight: 12,
    fontWeight: '600',
    fontVariant: ['tabular-nums'],
  },
}));
