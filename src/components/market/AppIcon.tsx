import type { ReactNode } from 'react';
import { View } from 'react-native';
import { useShallow } from 'zustand/react/shallow';
import type { AppIcon as OwnIcon } from '../../features/control-plane/clients/model/mini-app-records';
import { harmlessPart } from '../../features/control-plane/prompts/model/ask/ask-svg';
import { pictureHeaders } from '../../features/market/model/picture-headers';
import { useTheme } from '../../theme/AppThemeProvider';
import { makeStyles } from '../../theme/make-styles';
import { useOrvoStore } from '../shell/app-core';
import { Icon } from '../ui/Icon';
import type { IconName } from '../ui/icon-shapes';
import { Picture } from '../ui/images/Picture';
import { SvgDocument } from '../ui/images/SvgDocument';
import { Text } from '../ui/Text';

/** Each with its corner. */
const CORNERS = { 28: 8, 48: 14, 56: 16, 64: 18 } as const;

interface AppIconProps {
  readonly size: keyof typeof CORNERS;
  /** As the computer delivers it; null while it has not, or has none. */
  readonly icon: OwnIcon | null;
  /** Where the market has its picture. */
  readonly address?: string | undefined;
  /** Stands where there is no picture; without it a sign does. */
  readonly letter?: string;
  readonly sign?: IconName;
}

/** An app's picture on a ground that is there from the start, so that nothing moves when it comes. */
export function AppIcon({ size, icon, address = '', letter, sign: name = 'box' }: AppIconProps) {
  const styles = useStyles();
  const { colors } = useTheme();
  const sign =
    letter === undefined ? (
      <Icon name={name} size={size * 0.48} color={colors.text2} />
    ) : (
      <Text variant="heading" tone="quiet" aria-hidden maxFontSizeMultiplier={1}>
        {letter}
      </Text>
    );
  const own = icon === null ? sign : <OwnPicture icon={icon} fallback={sign} />;
  return (
    <View aria-hidden style={[styles.ground, { width: size, height: size, borderRadius: CORNERS[size] }]}>
      {address === '' ? own : <MarketPicture address={address} fallback={own} />}
    </View>
  );
}

const fill = { width: '100%', height: '100%' } as const;

function MarketPicture({ address, fallback }: { readonly address: string; readonly fallback: ReactNode }) {
  const headers = useOrvoStore(useShallow((state) => pictureHeaders(address, state.runtimeConfig, state.accountAccessToken)));
  if (headers === null) return fallback;
  return <Picture uri={address} headers={headers} style={fill} fallback={fallback} />;
}

function OwnPicture({ icon, fallback }: { readonly icon: OwnIcon; readonly fallback: ReactNode }) {
  if (icon.kind === 'svg') return <SvgDocument xml={harmlessPart(icon.xml)} fallback={fallback} />;
  return <Picture uri={icon.uri} style={fill} fallback={fallback} />;
}

const useStyles = makeStyles(({ colors }) => ({
  ground: {
    alignItems: 'center',
    justifyContent: 'center',
    overflow: 'hidden',
    backgroundColor: colors.inputFill,
    // A finger touches what the icon stands in: that stays when the picture changes.
    pointerEvents: 'none',
  },
}));
