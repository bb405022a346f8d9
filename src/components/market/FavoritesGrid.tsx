import { router } from 'expo-router';
import { useDeferredValue, useLayoutEffect, useState } from 'react';
import { Animated, useWindowDimensions, View } from 'react-native';
import { entryOf } from '../../../lib/records';
import type { ExtItem } from '../../features/control-plane/clients/model/mini-app-records';
import { isOpening } from '../../features/control-plane/connection/model/how-connected';
import { resolveTransportCapabilities } from '../../features/control-plane/connection/model/transport-capabilities';
import type { FavoriteApps } from '../../features/control-plane/core/state';
import { appsBySlot, gridColumns, slotCount } from '../../features/market/model/grid-slots';
import { useTheme } from '../../theme/AppThemeProvider';
import { makeStyles } from '../../theme/make-styles';
import { useShowApp } from '../mini-apps/use-open-app';
import { useLasting } from '../page-work/use-lasting';
import { useOrvoStore, useCore } from '../shell/app-core';
import { Icon } from '../ui/Icon';
import { Pressable } from '../ui/Pressable';
import { Text } from '../ui/Text';
import { usePageWidth } from '../ui/use-page-width';
import { FavoriteFace, FavoriteTile, RemoveBadge } from './FavoriteTile';
import { createGridDrag, type GridDrag, type Lifted, placeOfSlot } from './grid-drag';
import { favoritesTexts as texts, marketTexts } from './texts';
import { useAppIcons } from './use-app-icons';

/** Longer than it takes to find a road on which a computer that has just been reached names them. */
const UNNAMED_MS = 5000;

/** The account's favourite apps at home. What is saved stands there from the first drawing on. */
export function FavoritesGrid() {
  const styles = useStyles();
  const favorites = useOrvoStore((state) => state.favorites);
  const apps = useOrvoStore((state) => state.computerApps);
  const mayBeNamed = useOrvoStore((state) => isOpening(state) || resolveTransportCapabilities(state).appRpcCapable);
  const staysUnnamed = useLasting(!mayBeNamed, UNNAMED_MS, false);
  if (favorites === null || apps === null) return null;
  const known = new Map(apps.flatMap((app) => (app.hasMobileUi ? [[app.id, app] as const] : [])));
  const ids = favorites.ids.filter((id) => known.has(id));
  // Right after the sign-in the computer is about to name them.
  if (ids.length === 0 && !favorites.isKnown && !staysUnnamed) return null;
  return (
    <View role="region" aria-label={texts.region} style={styles.section}>
      <View style={styles.head}>
        <Text variant="label" tone="faint" role="heading">
          {texts.title}
        </Text>
        {favorites.failure !== null && (
          // Beside the title it moves nothing.
          <Text variant="caption" tone="warn" role="status" numberOfLines={1} style={styles.failure}>
            {marketTexts.waits(favorites.failure)}
          </Text>
        )}
      </View>
      {ids.length === 0 ? <NoFavorites /> : <Tiles ids={ids} layout={favorites.layout} known={known} />}
    </View>
  );
}

interface TilesProps extends Pick<FavoriteApps, 'ids' | 'layout'> {
  readonly known: ReadonlyMap<string, ExtItem>;
}

const MARGIN = 5;
const ICON = 56;
const ROW_GAP = 16;
/** Of a name below its icon, which grows by half at most. */
const nameHeight = (fontScale: number) => 17 * Math.min(fontScale, 1.5);

function Tiles({ ids, layout, known }: TilesProps) {
  const styles = useStyles();
  const showApp = useShowApp();
  const { fontScale } = useWindowDimensions();
  const arranging = useOrvoStore((state) => state.favEditing);
  const outdated = useOrvoStore((state) => state.outdatedApps);
  const icons = useOrvoStore((state) => state.appIcons);
  const setArranging = useOrvoStore((state) => state.setFavEditing);
  const moveFavorite = useOrvoStore((state) => state.moveFavorite);
  const setMobileFavorite = useOrvoStore((state) => state.setMobileFavorite);

  const width = usePageWidth() - 2 * MARGIN;
  const columns = gridColumns(width);
  const bySlot = appsBySlot(ids, layout);
  const slots = slotCount(bySlot, columns);
  const cellHeight = ICON + 6 + nameHeight(fontScale);
  const shape = { width, columns, rowHeight: cellHeight + ROW_GAP, slots };
  const { drag, lifted } = useGridDrag(shape);
  // The page itself comes first, and a finger on it. The apps have their room from the start.
  const isTheirTurn = useDeferredValue(true, false);
  const shown = ids.flatMap((id) => known.get(id) ?? []);
  useAppIcons(shown);
  const lookOf = (app: ExtItem) => ({ app, icon: entryOf(icons, app.id)?.icon ?? null, outdated: outdated.has(app.id) });

  const remove = async (id: string) => {
    if (ids.length === 1) setArranging(false);
    await setMobileFavorite(id, false);
  };
  const copy = lifted === null ? undefined : known.get(lifted.id);
  const placeOf = (slot: number) => {
    const { x, y } = placeOfSlot(slot, shape);
    return { position: 'absolute', left: x, top: y, width: width / columns, height: cellHeight } as const;
  };
  const placed = Array.from({ length: slots }, (_, slot) => ({ slot, app: known.get(bySlot.get(slot) ?? '') }));
  return (
    <View ref={drag.attach} {...drag.touches} style={[styles.grid, { height: (slots / columns) * shape.rowHeight - ROW_GAP }]}>
      {arranging &&
        placed.map(
          ({ slot, app }) =>
            (app === undefined || app === copy) && (
              <View key={slot} style={[placeOf(slot), styles.empty]}>
                <View style={styles.outline} />
              </View>
            ),
        )}
      {placed.map(
        ({ slot, app }) =>
          isTheirTurn &&
          app !== undefined && (
            <FavoriteTile
              key={app.id}
              {...lookOf(app)}
              place={placeOf(slot)}
              slot={slot}
              columns={columns}
              arranging={arranging}
              lifted={app === copy}
              drag={drag}
              onOpen={() => {
                void showApp(app.id, app.name);
              }}
              onArrange={setArranging}
              onStep={(steps) => {
                const next = slot + steps;
                if (next >= 0 && next < slots) void moveFavorite(app.id, next);
              }}
              onRemove={() => void remove(app.id)}
            />
          ),
      )}
      {arranging &&
        placed.map(
          ({ slot, app }) =>
            app !== undefined &&
            app !== copy && <RemoveBadge key={app.id} name={app.name} place={placeOf(slot)} onPress={() => void remove(app.id)} />,
        )}
      {copy !== undefined && lifted !== null && (
        <Animated.View
          aria-hidden
          style={[placeOf(lifted.slot), styles.copy, { transform: [...drag.offset.getTranslateTransform(), { scale: 1.08 }] }]}
        >
          <FavoriteFace {...lookOf(copy)} />
        </Animated.View>
      )}
    </View>
  );
}

/** The drag lives as long as the grid. */
function useGridDrag(shape: Parameters<GridDrag['reshape']>[0]) {
  const { store } = useCore();
  const [lifted, setLifted] = useState<Lifted | null>(null);
  const [drag] = useState(() =>
    createGridDrag({
      lifted(app) {
        setLifted(app);
        store.getState().setRailDragging(app !== null);
      },
      move(id, slot) {
        void store.getState().moveFavorite(id, slot);
      },
    }),
  );
  useLayoutEffect(() => {
    drag.reshape(shape);
  });
  return { drag, lifted };
}

const openApps = () => {
  router.push('/apps');
};

function NoFavorites() {
  const styles = useStyles();
  const { colors } = useTheme();
  return (
    <Pressable role="button" aria-label={texts.openApps} onPress={openApps} style={styles.invitation}>
      <View style={styles.star}>
        <Icon name="star" size={22} color={colors.text2} />
      </View>
      <View style={styles.words}>
        <Text variant="reading" style={styles.strong}>
          {texts.none}
        </Text>
        <Text variant="caption" tone="quiet">
          {texts.noneDetails}
        </Text>
      </View>
      <Icon name="chevron-right" size={16} color={colors.text3} />
    </Pressable>
  );
}

const useStyles = makeStyles(({ panel, colors, spacing, radius }) => ({
  // Beside the apps a touch ends the arranging.
  section: { gap: spacing.md, pointerEvents: 'box-none' },
  head: { flexDirection: 'row', alignItems: 'center', gap: spacing.sm, paddingHorizontal: spacing.lg },
  failure: { flex: 1, textAlign: 'right' },
  // The outer icons stand on the page's margins.
  grid: { marginHorizontal: MARGIN, pointerEvents: 'box-none' },
  empty: { alignItems: 'center', pointerEvents: 'none' },
  copy: { alignItems: 'center', gap: 6, pointerEvents: 'none' },
  outline: {
    width: ICON,
    height: ICON,
    borderRadius: radius.xl,
    borderWidth: 1.5,
    borderStyle: 'dashed',
    borderColor: colors.hairlineStrong,
  },
  invitation: {
    ...panel,
    flexDirection: 'row',
    alignItems: 'center',
    gap: 14,
    marginHorizontal: spacing.lg,
    paddingHorizontal: spacing.lg,
    paddingVertical: 14,
  },
  star: { width: 44, height: 44, borderRadius: 14, alignItems: 'center', justifyContent: 'center', backgroundColor: colors.inputFill },
  words: { flex: 1, gap: spacing.xxs },
  strong: { fontWeight: '600' },
}));
