import { failureText } from '../../features/control-plane/core/failure-text';
import { showDialog } from '../../platform/dialog';
import { photoLibrary } from '../../platform/photo-library';
import { sharing } from '../../platform/sharing';
import { usePress } from '../page-work/use-press';
import { useCore } from '../shell/app-core';
import { useOpenModal } from '../shell/use-open-modal';
import { SheetModal } from '../status/SheetModal';
import { Button } from '../ui/Button';
import { materializeTempFile, type PictureSource } from './materialize-temp-file';
import { pictureTexts as texts } from './texts';

interface PictureMenuProps {
  readonly name: string;
  readonly actions: PictureActions;
  readonly onClose: () => void;
}

interface PictureActions {
  readonly busy: boolean;
  readonly save: () => void;
  readonly share: () => void;
}

/** What a picture that was held down can become. One of the two runs at a time, however quick the taps. */
export function usePictureActions(source: PictureSource): PictureActions {
  const { store } = useCore();
  const { busy, press } = usePress<'save' | 'share'>();
  const run = (name: 'save' | 'share', work: (copy: Awaited<ReturnType<typeof materializeTempFile>>) => Promise<void>) =>
    void press(name, async () => {
      try {
        await work(await materializeTempFile(source, store.getState().assetFile));
      } catch (error) {
        // Also told to whoever has left the picture meanwhile.
        showDialog({ title: texts.actionFailed, message: failureText(error, texts.failedPlain) });
      }
    });
  return {
    busy: busy !== null,
    save() {
      run('save', async (copy) => {
        if (!(await photoLibrary.mayAdd())) {
          showDialog(texts.notAllowed);
          return;
        }
        await photoLibrary.add(copy);
        showDialog({ title: texts.saved });
      });
    },
    share() {
      run('share', async (copy) => {
        if (await sharing.isAvailable()) await sharing.share(copy, texts.shareTitle);
        else showDialog({ title: texts.noSharing });
      });
    },
  };
}

export function PictureMenu({ name, actions: { busy, save, share }, onClose }: PictureMenuProps) {
  useOpenModal('image-viewer');
  const choose = (action: () => void) => () => {
    onClose();
    action();
  };
  return (
    <SheetModal title={name || texts.picture} beside={texts.closeMenu} onClose={onClose}>
      <Button kind="secondary" icon="download" label={busy ? texts.busy : texts.save} disabled={busy} onPress={choose(save)} />
      <Button kind="secondary" icon="share" label={busy ? texts.busy : texts.share} disabled={busy} onPress={choose(share)} />
      <Button kind="plain" label={texts.cancel} onPress={onClose} />
    </SheetModal>
  );
}
