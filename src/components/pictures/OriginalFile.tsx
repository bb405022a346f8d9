import { useEffect, useRef, useState } from 'react';
import type { OriginalFile as File } from '../../features/control-plane/assets/originals';
import { deviceCopy } from '../../features/control-plane/core/copy/copy';
import { failureText } from '../../features/control-plane/core/failure-text';
import { largeFiles } from '../../platform/large-files';
import { sharing } from '../../platform/sharing';
import { useTheme } from '../../theme/AppThemeProvider';
import { makeStyles } from '../../theme/make-styles';
import { useApp } from '../shell/app-core';
import { Icon } from '../ui/Icon';
import { Pressable } from '../ui/Pressable';
import { Text } from '../ui/Text';
import { Picture } from './Picture';

interface OriginalFileProps {
  readonly file: File & { readonly name?: string | undefined };
  /** It is shown here; any other file is handed to whom the user chooses. */
  readonly isPicture?: boolean;
  readonly color?: string;
}

/** A file of the session that the computer has, to be fetched when the user asks for it. */
export function OriginalFile({ file, isPicture = false, color }: OriginalFileProps) {
  const styles = useStyles();
  const { colors } = useTheme();
  const openOriginal = useApp((state) => state.openOriginal);
  const copy = deviceCopy().workHistory;
  const running = useRef<AbortController | null>(null);
  const [state, setState] = useState<'busy' | { readonly failure?: string; readonly uri?: string }>({});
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
      const uri = await openOriginal(file, controller.signal);
      if (controller.signal.aborted) return;
      if (isPicture) setState({ uri: uri.startsWith('data:') ? uri : await largeFiles.address(uri, mime) });
      else {
        setState({});
        await sharing.share({ name: name || copy.openOriginal, mimeType: mime, content: uri }, name);
      }
    } catch (error) {
      if (!controller.signal.aborted) setState({ failure: failureText(error, copy.failure) });
    } finally {
      if (running.current === controller) running.current = null;
    }
  };

  const { uri, failure } = state === 'busy' ? {} : state;
  if (uri !== undefined)
    return (
      <Picture uri={uri} name={name} mime={mime} {...(uri.startsWith('data:') ? {} : { assetId })} fit="contain" style={styles.picture} />
    );
  const ink = color ?? colors.accentBright;
  const isLacking = assetId === undefined;
  return (
    <Pressable
      role="button"
      aria-busy={state === 'busy'}
      aria-disabled={isLacking}
      disabled={isLacking || state === 'busy'}
      onPress={() => void open()}
      style={styles.button}
    >
      <Icon name={isPicture ? 'image' : 'file-text'} size={14} color={ink} />
      <Text variant="line" numberOfLines={1} style={[styles.name, { color: ink }, !isLacking && styles.opens]}>
        {state === 'busy' ? copy.opening : (failure ?? (name || copy.openOriginal))}
      </Text>
    </Pressable>
  );
}

const useStyles = makeStyles(({ size }) => ({
  button: { minHeight: size.touchMin, marginVertical: -8, flexDirection: 'row', alignItems: 'center', gap: 6 },
  name: { flexShrink: 1 },
  opens: { textDecorationLine: 'underline' },
  picture: { width: 216, height: 120 },
}));
