import { View } from 'react-native';
import { makeStyles } from '../../theme/make-styles';
import { useKeyboardDock } from '../shell/use-keyboard-dock';
import { StatusModal } from '../status/StatusModal';
import { Button } from '../ui/Button';
import { PathText } from '../ui/PathText';
import { Sheet } from '../ui/Sheet';
import { Text } from '../ui/Text';
import { TextField } from '../ui/TextField';
import { workspaceTexts as texts } from './texts';
import type { BrowserState, WorkspaceBrowser } from './workspace-browser';

interface NewFolderSheetProps {
  readonly state: BrowserState;
  readonly browser: WorkspaceBrowser;
}

/** Asks for the name of a folder in the directory that is shown, and keeps it until the folder is there. */
export function NewFolderSheet({ state: { listing, folderName, creating, error }, browser }: NewFolderSheetProps) {
  const styles = useStyles();
  const { host, onLayout, keyboardBottom } = useKeyboardDock(0);
  if (folderName === null || listing === null) return null;
  const create = () => void browser.createFolder();
  const close = () => {
    browser.editFolderName(null);
  };
  return (
    <StatusModal transparent onRequestClose={close}>
      <View ref={host} onLayout={onLayout} style={[styles.window, { paddingBottom: keyboardBottom }]}>
        <Sheet title={texts.newFolder} dismiss={{ label: texts.cancelCreating, onPress: close }}>
          <PathText variant="caption" tone="quiet" path={`${listing.path}/`} />
          <TextField
            aria-label={texts.folderName}
            placeholder={texts.folderName}
            value={folderName}
            onChangeText={browser.editFolderName}
            autoFocus
            autoCapitalize="none"
            autoCorrect={false}
            returnKeyType="done"
            submitBehavior="submit"
            onSubmitEditing={create}
          />
          {error !== null && (
            <Text tone="danger" role="alert">
              {error}
            </Text>
          )}
          <View style={styles.buttons}>
            <Button kind="plain" label={texts.cancel} onPress={close} style={styles.button} />
            <Button label={texts.create} busy={creating} disabled={folderName.trim() === ''} onPress={create} style={styles.button} />
          </View>
        </Sheet>
      </View>
    </StatusModal>
  );
}

const useStyles = makeStyles(({ spacing }) => ({
  window: { flex: 1 },
  buttons: { flexDirection: 'row', gap: spacing.sm },
  button: { flex: 1 },
}));
