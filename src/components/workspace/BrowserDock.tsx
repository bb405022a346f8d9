import { View } from 'react-native';
import { useSafeAreaInsets } from 'react-native-safe-area-context';
import { makeStyles } from '../../theme/make-styles';
import { Button } from '../ui/Button';
import { useIsRoomy } from '../ui/use-is-roomy';
import { workspaceTexts as texts } from './texts';
import type { BrowserState, WorkspaceBrowser } from './workspace-browser';

interface BrowserDockProps {
  readonly state: BrowserState;
  readonly browser: WorkspaceBrowser;
  readonly connected: boolean;
  readonly currentPath: string;
}

/** What can be done with the directory that is shown. */
export function BrowserDock({ state: { listing, switching, creating }, browser, connected, currentPath }: BrowserDockProps) {
  const styles = useStyles();
  const isRoomy = useIsRoomy();
  const { bottom } = useSafeAreaInsets();
  const isCurrent = listing?.path === currentPath;
  return (
    <View style={[styles.dock, { paddingBottom: Math.max(bottom, 16) }]}>
      <Button
        kind="secondary"
        size="small"
        {...(isRoomy && { icon: 'folder-plus' })}
        label={texts.create}
        spoken={texts.createHere}
        disabled={!connected || creating || listing === null}
        onPress={() => {
          browser.editFolderName('');
        }}
        style={styles.button}
      />
      <Button
        size="small"
        label={texts.confirm}
        spoken={isCurrent ? texts.isCurrent : texts.confirmSpoken(listing?.path ?? '')}
        busy={switching}
        disabled={!connected || isCurrent || listing === null}
        onPress={() => void browser.confirmBrowser()}
        style={styles.button}
      />
      <Button
        kind="plain"
        size="small"
        label={texts.cancel}
        spoken={texts.cancelBrowsing}
        disabled={switching}
        onPress={browser.cancelBrowser}
        style={styles.button}
      />
    </View>
  );
}

const useStyles = makeStyles(({ colors, spacing }) => ({
  dock: {
    flexDirection: 'row',
    gap: spacing.sm,
    paddingTop: spacing.md,
    paddingHorizontal: spacing.lg,
    borderTopWidth: 1,
    borderTopColor: colors.hairline,
    backgroundColor: colors.bgElevated,
  },
  button: { flex: 1 },
}));
