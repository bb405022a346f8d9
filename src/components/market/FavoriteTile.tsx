import { View, type ViewStyle } from 'react-native';
import type { AppIcon as Picture, ExtItem } from '../../features/control-plane/clients/model/mini-app-records';
import { useTheme } from '../../theme/AppThemeProvider';
import { makeStyles } from '../../theme/make-styles';
import { Icon } from '../ui/Icon';
import { createMotion } from '../ui/motion/create-motion';
import { Pressable } from '../ui/Pressable';
import { Text } from '../ui/Text';
import { holdable } from '../ui/touch/holdable';
import { AppIcon } from './AppIcon';
import type { GridDrag } from './grid-drag';
import { HOLD_MS } from './hold-time';
import { NewsDot } from './NewsDot';
import { favoritesTexts as texts, marketTexts } from './texts';

interface FaceProps {
  readonly app: ExtItem;
  readonly icon: Picture | null;
  readonly outdated: boolean;
}

/** What an app looks like at home. */
export function FavoriteFace({ app: { name }, icon, outdated }: FaceProps) {
  const styles = useStyles();
  return (
    <>
      <AppIcon size={56} icon={icon} letter={Array.from(name.toUpperCase())[0] ?? ''} />
      {outdated && <NewsDot style={styles.dot} />}
      <Text variant="caption" tone="quiet" numberOfLines={1} inBar style={styles.name}>
        {name}
      </Text>
    </>
  );
}

interface FavoriteTileProps extends FaceProps {
  readonly place: ViewStyle;
  readonly slot: number;
  readonly columns: number;
  readonly arranging: boolean;
  /** Its copy is under the finger. */
  readonly lifted: boolean;
  readonly drag: GridDrag;
  readonly onOpen: () => void;
  readonly onArrange: (arranging: boolean) => void;
  /** Moves it by this many slots. */
  readonly onStep: (slots: number) => void;
  readonly onRemove: () => void;
}

const Wiggling = createMotion({
  ms: 480,
  frames: [{ rotate: '0deg' }, { rotate: '1.2deg' }, { rotate: '0deg' }, { rotate: '-1.2deg' }, { rotate: '0deg' }],
});

/** The element under the finger stays the same one whatever begins meanwhile: if it were replaced, the touch would end. */
export function FavoriteTile({
  app,
  place,
  slot,
  columns,
  arranging,
  lifted,
  drag,
  onOpen,
  onArrange,
  onStep,
  onRemove,
  ...look
}: FavoriteTileProps) {
  const styles = useStyles();
  const { id, name } = app;
  const touches = arranging ? drag.touchesOf(id, slot) : undefined;
  const face = <FavoriteFace app={app} {...look} />;
  const arrange = () => {
    onArrange(true);
  };
  return (
    <View {...touches} style={[place, lifted && styles.lifted]}>
      <Pressable
        {...holdable(arrange, texts.arrange)}
        {...(arranging ? arrangingKeys({ columns, drag, onStep, onRemove, onDone: onArrange }) : undefined)}
        role="button"
        aria-label={arranging ? texts.edit(name) : marketTexts.open(name)}
        accessibilityActions={arranging ? arrangingActions(name) : resting}
        onAccessibilityAction={({ nativeEvent: { actionName } }) => {
          if (actionName === 'longpress') arrange();
          else if (actionName === 'remove') onRemove();
          else onStep(actionName === 'increment' ? 1 : -1);
        }}
        delayLongPress={HOLD_MS}
        onLongPress={({ nativeEvent }) => {
          arrange();
          if (Number.isFinite(nativeEvent.pageX)) drag.lift(id, slot, nativeEvent);
        }}
        onPressOut={drag.release}
        onPress={() => {
          if (!arranging) onOpen();
        }}
        style={styles.face}
      >
        {arranging ? <Wiggling style={[styles.face, styles.still]}>{face}</Wiggling> : face}
      </Pressable>
    </View>
  );
}

const resting = [{ name: 'longpress', label: texts.arrange }];
const arrangingActions = (name: string) => [
  { name: 'increment', label: texts.forward },
  { name: 'decrement', label: texts.back },
  { name: 'remove', label: texts.remove(name) },
];

interface KeyPress {
  readonly nativeEvent: { readonly key: string };
  readonly currentTarget: { focus(): void };
  preventDefault(): void;
}

interface ArrangingKeys extends Pick<FavoriteTileProps, 'columns' | 'drag' | 'onStep' | 'onRemove'> {
  readonly onDone: (arranging: false) => void;
}

/** Arrows move an app, one key takes it away, another one ends it all. */
const arrangingKeys = ({ columns, drag, onStep, onRemove, onDone }: ArrangingKeys) => ({
  onKeyDown(event: KeyPress) {
    const { key } = event.nativeEvent;
    const steps = new Map([
      ['ArrowRight', 1],
      ['ArrowLeft', -1],
      ['ArrowDown', columns],
      ['ArrowUp', -columns],
    ]).get(key);
    if (steps !== undefined) {
      drag.keepFocus(event.currentTarget);
      onStep(steps);
    } else if (key === 'Delete') onRemove();
    else if (key === 'Escape') onDone(false);
    else return;
    event.preventDefault();
  },
});

interface RemoveBadgeProps {
  readonly name: string;
  /** Of the app that it belongs to. */
  readonly place: { readonly left: number; readonly top: number; readonly width: number };
  readonly onPress: () => void;
}

/** At the app's corner, and not part of it: to touch the app is to move it. */
export function RemoveBadge({ name, place: { left, top, width }, onPress }: RemoveBadgeProps) {
  const styles = useStyles();
  const { colors } = useTheme();
  return (
    <Pressable
      role="button"
      aria-label={texts.remove(name)}
      onPress={onPress}
      style={[styles.corner, { left: left + width / 2 - 46, top: top - 18 }]}
    >
      <View style={styles.badge}>
        <Icon name="x" size={14} color={colors.text1} />
      </View>
    </Pressable>
  );
}

const useStyles = makeStyles(({ colors, size }) => ({
  lifted: { opacity: 0 },
  still: { pointerEvents: 'none' },
  face: { alignItems: 'center', gap: 6, userSelect: 'none' },
  dot: { left: '50%', right: undefined, marginLeft: 20 },
  name: { maxWidth: 74, textAlign: 'center', pointerEvents: 'none' },
  corner: { position: 'absolute', width: size.touchMin, height: size.touchMin, alignItems: 'center', justifyContent: 'center' },
  badge: {
    width: 28,
    height: 28,
    borderRadius: 14,
    alignItems: 'center',
    justifyContent: 'center',
    borderWidth: 1,
    borderColor: colors.hairlineStrong,
    backgroundColor: colors.bgPanel2,
  },
}));
