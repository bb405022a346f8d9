import { SheetModal } from '../status/SheetModal';
import { ButtonPair } from '../ui/ButtonPair';
import { PathText } from '../ui/PathText';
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
  if (folderName === null || listing === null) return null;
  const create = () => void browser.createFolder();
  const close = () => {
    browser.editFolderName(null);
  };
  return (
    <SheetModal fields="first" title={texts.newFolder} beside={texts.cancelCreating} onClose={close}>
      <PathText variant="caption" tone="quiet" path={`${listing.path}/`} />
      <TextField
        aria-label={texts.folderName}
        placeholder={texts.folderName}
        value={folderName}
        onChangeText={browser.editFolderName}
        autoFocus
        returnKeyType="done"
        submitBehavior="submit"
        onSubmitEditing={create}
      />
      {error !== null && (
        <Text tone="danger" role="alert">
          {error}
        </Text>
      )}
      <ButtonPair
        other={{ label: texts.cancel, onPress: close }}
        main={{ label: texts.create, busy: creating, disabled: folderName.trim() === '', onPress: create }}
      />
    </SheetModal>
  );
}
