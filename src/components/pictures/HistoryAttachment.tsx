import { useEffect, useRef, useState } from 'react';
import { isAbort } from '../../../lib/coded-error';
import type { OriginalFile } from '../../features/control-plane/assets/originals';
import { deviceCopy } from '../../features/control-plane/core/copy/copy';
import { failureText } from '../../features/control-plane/core/failure-text';
import { sharing } from '../../platform/sharing';
import { useOrvoStore } from '../shell/app-core';
import { askToDownload } from './ask-to-download';
import { ChatImage } from './ChatImage';
import { FileButton } from './FileButton';
import { HistoryMediaOnDemand } from './history-media-on-demand';
import { showFile, type Shown } from './picture-data';

interface HistoryAttachmentProps {
  readonly file: OriginalFile & { readonly name?: string | undefined };
  /** It is shown here; any other file is handed to whom the user chooses. */
  readonly isPicture: boolean;
  readonly color?: string | undefined;
}

/** A file of the session that the computer has, to be fetched when the user asks for it. */
export function HistoryAttachment({ file, isPicture, color }: HistoryAttachmentProps) {
  const openOriginal = useOrvoStore((state) => state.openOriginal);
  const copy = deviceCopy().workHistory;
  const running = useRef<AbortController | null>(null);
  const [state, setState] = useState<'busy' | 'free' | { readonly failure?: string; readonly shown?: Shown }>({});
  const { assetId, mime, name = '' } = file;
  useEffect(
    () => () => {
      running.current?.abort();
      running.current = null;
    },
    [assetId],
  );

  const open = async () => {
    if (running.current !== null) return;
    const controller = new AbortController();
    running.current = controller;
    setState('busy');
    try {
      const uri = await openOriginal(file, {
        signal: controller.signal,
        confirm: askToDownload,
        onFree() {
          setState('free');
        },
      });
      if (controller.signal.aborted) return;
      if (isPicture) setState({ shown: await showFile(uri, mime) });
      else {
        setState({});
        await sharing.share({ name: name || copy.openOriginal, mimeType: mime, content: uri }, name);
      }
    } catch (error) {
      // It was too dear for the user, who has cancelled: that is no failure.
      if (!controller.signal.aborted) setState(isAbort(error) ? {} : { failure: failureText(error, copy.failure) });
    } finally {
      if (running.current === controller) running.current = null;
    }
  };

  const isBusy = state === 'busy' || state === 'free';
  const { shown, failure } = isBusy ? {} : state;
  if (shown !== undefined)
    return (
      <HistoryMediaOnDemand value={false}>
        <ChatImage {...shown} name={name} mime={mime} {...(shown.uri.startsWith('data:') ? {} : { assetId })} fit="contain" style={PLACE} />
      </HistoryMediaOnDemand>
    );
  return (
    <FileButton
      icon={isPicture ? 'image' : 'file-text'}
      label={state === 'free' ? copy.freeFallback : isBusy ? copy.opening : (failure ?? (name || copy.openOriginal))}
      busy={isBusy}
      disabled={assetId === undefined}
      color={color}
      onPress={() => void open()}
    />
  );
}

const PLACE = { width: 216, height: 120 };
