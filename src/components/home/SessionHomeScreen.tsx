import { router } from 'expo-router';
import { useState } from 'react';
import { Keyboard, ScrollView, StyleSheet, View } from 'react-native';
import { useSafeAreaInsets } from 'react-native-safe-area-context';
import { getWorkspaceLabel } from '../../features/control-plane/core/config-labels';
import { makeStyles } from '../../theme/make-styles';
import { Composer } from '../composer/Composer';
import { HistoryDrawer } from '../history/HistoryDrawer';
import { FavoritesGrid } from '../market/FavoritesGrid';
import { useFavoritesInStep } from '../market/use-favorites-in-step';
import { HomeModelSheet } from '../models/HomeModelSheet';
import { useAppViewPool } from '../shell/app-core';
import { useEdgeSwipe } from '../shell/back/use-edge-swipe';
import { useFocusedForeground } from '../shell/use-focused-foreground';
import { useKeyboardDock } from '../shell/use-keyboard-dock';
import { useSurfaceTag } from '../shell/use-surface-tag';
import { useChatStatusNotice } from '../status/use-chat-status-notice';
import { Pressable } from '../ui/Pressable';
import { useIsLow } from '../ui/use-is-low';
import { useVersionControl } from '../workspace/use-version-control';
import { pickHomeSubtitle } from './home-starters';
import { HomeDock } from './HomeDock';
import { HomeTopBar } from './HomeTopBar';
import { QuickChip } from './QuickChip';
import { StarterHero } from './StarterHero';
import { homeTexts as texts } from './texts';
import { useArranging } from './use-arranging';
import { useHome } from './use-home';
import { useHomeModel } from './use-home-model';

const nothing = () => undefined;
const openWorkspace = () => {
  router.push('/workspace');
};
const openProfile = () => {
  router.push('/profile');
};

/** Where a new session begins: what is written here starts it on the computer. */
export function SessionHomeScreen() {
  const styles = useStyles();
  const { top } = useSafeAreaInsets();
  const isUncovered = useAppViewPool((pool) => pool.activeId === null);
  const isVisible = useFocusedForeground() && isUncovered;
  const { host, onLayout, keyboardOpen, keyboardBottom } = useKeyboardDock();
  const isLow = useIsLow();
  const [showsModels, setShowsModels] = useState(false);
  const openModels = () => {
    Keyboard.dismiss();
    setShowsModels(true);
  };
  const home = useHome(isVisible, openModels);
  const { workspace, draft, selection, modelLabel } = home;
  const [starter] = useState(() => pickHomeSubtitle());
  const [injected, setInjected] = useState<{ readonly text: string; readonly nonce: number }>();
  const [showsHistory, setShowsHistory] = useState(false);
  const openHistory = () => {
    Keyboard.dismiss();
    setShowsHistory(true);
  };
  const { dragging, arranging, endArranging, isFree } = useArranging(isVisible);
  useFavoritesInStep(isVisible);
  useSurfaceTag('home');
  useHomeModel(home, isVisible);
  useChatStatusNotice(home.notice, { surface: 'home', active: isVisible });

  return (
    <View ref={host} onLayout={onLayout} style={[styles.page, { paddingTop: top }]}>
      <View {...useEdgeSwipe(openHistory, Infinity, isFree)} style={styles.above}>
        <HomeTopBar vcs={useVersionControl(workspace, true)} onOpenHistory={openHistory} />
        <ScrollView
          scrollEnabled={!dragging}
          keyboardShouldPersistTaps="handled"
          contentContainerStyle={[styles.body, (keyboardOpen || isLow) && styles.close]}
        >
          {!keyboardOpen && (
            <StarterHero
              starter={starter}
              onPress={() => {
                setInjected({ text: starter.value, nonce: (injected?.nonce ?? 0) + 1 });
              }}
            />
          )}
          {arranging && <Pressable role="button" aria-label={texts.endArranging} onPress={endArranging} style={styles.cover} />}
          <FavoritesGrid />
        </ScrollView>
      </View>
      <HomeDock
        keyboard={{ open: keyboardOpen, height: keyboardBottom }}
        chips={
          <>
            <QuickChip
              icon="cpu"
              accent
              label={modelLabel ?? texts.model}
              spoken={texts.modelChip(modelLabel)}
              busy={home.isModelAwaited}
              onPress={openModels}
            />
            <QuickChip
              icon="folder"
              label={getWorkspaceLabel(workspace)}
              spoken={texts.workspaceChip(getWorkspaceLabel(workspace))}
              onPress={openWorkspace}
            />
          </>
        }
      >
        <WithComputer isChosen={draft !== null}>
          <Composer
            busy={false}
            disabled={draft === null}
            placeholder={texts.placeholder}
            draftContext={draft}
            draftSelection={selection ?? undefined}
            sendDisabled={() => !home.canSend()}
            injectText={injected}
            onSend={home.send}
            onStop={nothing}
          />
        </WithComputer>
      </HomeDock>
      <HomeModelSheet
        open={showsModels}
        onClose={() => {
          setShowsModels(false);
        }}
      />
      <HistoryDrawer
        open={showsHistory}
        onClose={() => {
          setShowsHistory(false);
        }}
      />
    </View>
  );
}

/** Without a computer there is nobody to write to: a tap leads to where one is chosen. */
function WithComputer({ isChosen, children }: { readonly isChosen: boolean; readonly children: React.ReactNode }) {
  const styles = useStyles();
  return (
    <View>
      {children}
      {!isChosen && <Pressable role="button" aria-label={texts.chooseComputer} onPress={openProfile} style={styles.cover} />}
    </View>
  );
}

const useStyles = makeStyles(({ colors }) => ({
  page: { flex: 1, backgroundColor: colors.bgBase },
  above: { flex: 1 },
  // The dock covers the end of it.
  body: { flexGrow: 1, gap: 56, paddingTop: 64, paddingBottom: 280 },
  close: { paddingTop: 20 },
  cover: StyleSheet.absoluteFill,
}));
