import { router, useIsFocused, type Href } from 'expo-router';
import { useEffect, useState } from 'react';
import { Animated, StyleSheet, useWindowDimensions, View } from 'react-native';
import { useSafeAreaInsets } from 'react-native-safe-area-context';
import { useTheme } from '../../theme/AppThemeProvider';
import { makeStyles } from '../../theme/make-styles';
import { useOrvoStore, useCore } from '../shell/app-core';
import { lazyPart } from '../shell/lazy-part';
import { StatusModal } from '../status/StatusModal';
import { IconButton } from '../ui/IconButton';
import { Pressable } from '../ui/Pressable';
import { Segments } from '../ui/Segments';
import { Text } from '../ui/Text';
import { ChatTab } from './ChatTab';
import { drawerCacheOwner } from './drawer-owner';
import { DrawerFooter } from './DrawerFooter';
import { firstView, type HistoryView } from './history-view';
import { historyTexts as texts } from './texts';
import { useSlide } from './use-slide';

const WorkTab = lazyPart(
  () => import('./WorkTab'),
  () => <View style={{ flex: 1 }} />,
);
/** The first screen does not wait for it, but a finger is not quicker. */
const loadAhead = () => {
  WorkTab.load().catch(() => undefined);
};

interface HistoryDrawerProps {
  readonly open: boolean;
  readonly onClose: () => void;
}

/** Slides in over a page and leads to earlier sessions. Its page keeps it mounted, so that it opens as it was left. */
export function HistoryDrawer({ open, onClose }: HistoryDrawerProps) {
  const styles = useStyles();
  const { size, noticeRoom } = useTheme();
  const { top } = useSafeAreaInsets();
  const { store } = useCore();
  const window = useWindowDimensions();
  const width = Math.min(size.drawerWidth, window.width * 0.82);
  const owner = useOrvoStore(drawerCacheOwner);
  const isSwiped = useIsFocused() && open && owner !== null;
  const slide = useSlide(open, width, isSwiped ? onClose : undefined);
  const opening = useOpening(open);
  const [view, setView] = useState(firstView);
  useEffect(loadAhead, []);
  if (!slide.isShown) return null;

  const changeView = (change: Partial<HistoryView>) => {
    setView((known) => ({ ...known, ...change }));
  };
  const go = (route: Href) => {
    onClose();
    router.push(route);
  };
  const openSession = (id: string) => {
    const { markConversationRead, activeSessionId } = store.getState();
    markConversationRead(id);
    // Its page lies right behind the drawer.
    if (id === activeSessionId) {
      onClose();
      return;
    }
    go({ pathname: '/conversation/[id]', params: { id, history: '1' } });
  };
  return (
    <StatusModal transparent animationType="none" onRequestClose={open ? onClose : undefined}>
      <Animated.View
        {...slide.touches}
        role="dialog"
        aria-modal
        aria-label={texts.title}
        tabIndex={-1}
        style={[styles.panel, { width, paddingTop: top + noticeRoom }, slide.panel]}
      >
        <View style={styles.head}>
          <Text variant="title" role="heading" numberOfLines={1} style={styles.title}>
            {texts.title}
          </Text>
          <IconButton icon="x" label={texts.close} onPress={onClose} />
        </View>
        <View style={styles.tabs}>
          <Segments
            tabs
            label={texts.tabsLabel}
            choices={texts.tabs}
            chosen={view.tab}
            onChoose={(tab) => {
              changeView({ tab });
            }}
          />
        </View>
        {view.tab === 'chat' && (
          <ChatTab
            onOpenCloudChat={() => {
              go('/cloud-chat');
            }}
          />
        )}
        {view.tab === 'work' && (
          <WorkTab key={`${opening} ${owner}`} open={open} view={view} changeView={changeView} openSession={openSession} />
        )}
        <DrawerFooter
          openProfile={() => {
            go('/profile');
          }}
          openApps={() => {
            go('/apps');
          }}
          openStore={() => {
            go('/store');
          }}
        />
      </Animated.View>
      <Animated.View style={[styles.shade, slide.shade]}>
        <Pressable
          role="button"
          aria-label={texts.closeBeside}
          onPress={() => {
            if (slide.isAtRest()) onClose();
          }}
          style={StyleSheet.absoluteFill}
        />
      </Animated.View>
    </StatusModal>
  );
}

/** Counts how often it was opened. */
function useOpening(open: boolean): number {
  const [known, setKnown] = useState({ open, count: 0 });
  if (known.open === open) return known.count;
  const next = { open, count: open ? known.count + 1 : known.count };
  setKnown(next);
  return next.count;
}

const useStyles = makeStyles(({ colors, spacing }) => ({
  shade: { ...StyleSheet.absoluteFill, backgroundColor: colors.overlay },
  panel: {
    position: 'absolute',
    top: 0,
    bottom: 0,
    left: 0,
    zIndex: 1,
    outlineWidth: 0,
    borderRightWidth: 1,
    borderRightColor: colors.hairline,
    backgroundColor: colors.bgElevated,
  },
  head: { flexDirection: 'row', alignItems: 'center', paddingLeft: spacing.lg, paddingRight: spacing.xxs, marginBottom: 6 },
  title: { flex: 1 },
  tabs: { marginHorizontal: spacing.md },
}));
