import { useLayoutEffect, useMemo, useRef } from 'react';
import { Animated, View } from 'react-native';
import type { ExtItem } from '../../features/control-plane/clients/model/mini-app-records';
import { useTheme } from '../../theme/AppThemeProvider';
import { makeStyles } from '../../theme/make-styles';
import { createMotion } from '../ui/create-motion';
import { Icon } from '../ui/Icon';
import { Pressable } from '../ui/Pressable';
import { Text } from '../ui/Text';
import { AppIcon } from './AppIcon';
import type { GridDrag } from './grid-drag';
import { HOLD_MS } from './hold-time';
import { holdable } from './holdable';
import { NewsDot } from './NewsDot';
import { favoritesTexts as texts, marketTexts } from './texts';

interface FavoriteTileProps {
  readonly app: ExtItem;
  readonly slot: number;
  readonly columns: number;
  readonly outdated: boolean;
  readonly arranging: boolean;
  readonly lifted: boolean;
  readonly drag: GridDrag;
  readonly onOpen: () => void;
  readonly onArrange: () => void;
  readonly onDone: () => void;
  /** So many slots on. */
  readonly onStep: (slots: number) => void;
  readonly onRemove: () => void;
}

const Wiggling = createMotion({
  ms: 480,
  frames: [{ rotate: '0deg' }, { rotate: '1.2deg' }, { rotate: '0deg' }, { rotate: '-1.2deg' }, { rotate: '0deg' }],
});

export function FavoriteTile(props: FavoriteTileProps) {
  const styles = useStyles();
  const { app, slot, lifted, arranging, drag } = props;
  const handlers = useMemo(() => drag.handlersOf(app.id, slot), [drag, app.id, slot]);
  useLayoutEffect(() => {
    drag.landed(app.id, slot);
  }, [drag, app.id, slot]);
  const moved = lifted && { transform: [...drag.offset.getTranslateTransform(), { scale: 1.08 }] };
  return (
    <Animated.View style={[styles.tile, moved]}>
      <Face {...props} handlers={handlers} />
      {arranging && <RemoveBadge name={app.name} onPress={props.onRemove} />}
    </Animated.View>
  );
}

/** What the arrow keys do while somebody arranges. */
const stepsOf = (key: string, columns: number): number | undefined =>
  new Map([
    ['ArrowRight', 1],
    ['ArrowLeft', -1],
    ['ArrowDown', columns],
    ['ArrowUp', -columns],
  ]).get(key);

type FaceProps = FavoriteTileProps & { readonly handlers: ReturnType<GridDrag['handlersOf']> };

function Face({ app, slot, columns, outdated, arranging, lifted, drag, handlers, onOpen, onArrange, onDone, onStep, onRemove }: FaceProps) {
  const styles = useStyles();
  const stepping = useRef<KeyPress['currentTarget'] | null>(null);
  useLayoutEffect(() => {
    // Its new place would take the keyboard away.
    stepping.current?.focus();
    stepping.current = null;
  }, [slot]);
  const face = (
    <>
      <View>
        <AppIcon size={56} own={app} letter={Array.from(app.name.toUpperCase())[0] ?? ''} />
        {outdated && <NewsDot />}
      </View>
      <Text variant="caption" tone="quiet" numberOfLines={1} inBar style={styles.name}>
        {app.name}
      </Text>
    </>
  );
  const byKeyboard = {
    onKeyDown(event: KeyPress) {
      if (!arranging) return;
      const { key } = event.nativeEvent;
      const steps = stepsOf(key, columns);
      if (steps !== undefined) {
        stepping.current = event.currentTarget;
        onStep(steps);
      } else if (key === 'Delete') onRemove();
      else if (key === 'Escape') onDone();
      else return;
      event.preventDefault();
    },
  };
  const actions = arranging
    ? [
        { name: 'increment', label: texts.forward },
        { name: 'decrement', label: texts.back },
        { name: 'remove', label: texts.remove(app.name) },
      ]
    : [{ name: 'longpress', label: texts.arrange }];
  const act: Readonly<Record<string, () => void>> = {
    longpress: onArrange,
    remove: onRemove,
    increment: () => {
      onStep(1);
    },
    decrement: () => {
      onStep(-1);
    },
  };
  return (
    <View {...handlers}>
      <Pressable
        {...holdable(onArrange)}
        {...byKeyboard}
        role="button"
        aria-label={arranging ? texts.edit(app.name) : marketTexts.open(app.name)}
        accessibilityActions={actions}
        onAccessibilityAction={({ nativeEvent }) => {
          act[nativeEvent.actionName]?.();
        }}
        delayLongPress={HOLD_MS}
        onLongPress={({ nativeEvent }) => {
          onArrange();
          if (Number.isFinite(nativeEvent.pageX)) drag.lift(app.id, slot, nativeEvent);
        }}
        onPressOut={drag.release}
        onPress={() => {
          if (!arranging) onOpen();
        }}
      >
        {arranging && !lifted ? <Wiggling style={styles.face}>{face}</Wiggling> : <View style={styles.face}>{face}</View>}
      </Pressable>
    </View>
  );
}

interface KeyPress {
  readonly nativeEvent: { readonly key: string };
  readonly currentTarget: { focus(): void };
  preventDefault(): void;
}

function RemoveBadge({ name, onPress }: { readonly name: string; readonly onPress: () => void }) {
  const styles = useStyles();
  const { colors } = useTheme();
  return (
    <Pressable role="button" aria-label={texts.remove(name)} hitSlop={8} onPress={onPress} style={styles.badge}>
      <Icon name="x" size={14} color={colors.text1} />
    </Pressable>
  );
}

const useStyles = makeStyles(({ colors }) => ({
  tile: { alignItems: 'center', userSelect: 'none' },
  // A finger holds what lies around it: this here is another one while it moves, and would take the touch along.
  face: { alignItems: 'center', gap: 6, pointerEvents: 'none' },
  name: { maxWidth: 74, textAlign: 'center' },
  badge: {
    position: 'absolute',
    top: -10,
    left: '50%',
    marginLeft: -38,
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
