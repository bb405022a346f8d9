import { useRef, useState } from 'react';
import { View } from 'react-native';
import { useStore } from 'zustand';
import { useShallow } from 'zustand/react/shallow';
import { makeStyles } from '../../theme/make-styles';
import { AppMentionPicker, type KeyHandler } from './AppMentionPicker';
import { AttachmentsBar } from './AttachmentsBar';
import { SendButton, StopButton } from './ComposerButtons';
import { InlineAppTextInput } from './InlineAppTextInput';
import type { OnSend } from './send-draft';
import { composerTexts as texts } from './texts';
import { useComposerEditor, type DraftProps } from './use-composer-editor';
import { useComposerNotices } from './use-composer-notices';

export interface ComposerProps extends DraftProps {
  /** Orvo is answering: what is sent waits for the end. */
  readonly busy: boolean;
  readonly stopActive?: boolean;
  readonly stopDisabled?: boolean;
  readonly disabled?: boolean;
  /** A function is asked again at the press. */
  readonly sendDisabled?: boolean | (() => boolean);
  readonly placeholder?: string;
  readonly onSend: OnSend;
  readonly onStop: () => void;
  /** Takes the texts of errors in place of the notice. */
  readonly onError?: (text: string) => void;
}

interface ComposerPaneProps extends ComposerProps {
  /** Its page is in front. */
  readonly focused: boolean;
  /** Nothing covers the page: notices may show. */
  readonly enabled: boolean;
}

export function ComposerPane(props: ComposerPaneProps) {
  const { busy, stopActive = false, stopDisabled = false, disabled = false, sendDisabled = false } = props;
  const { placeholder = texts.placeholder, onSend, onStop, onError, focused, enabled, ...draft } = props;
  const styles = useStyles();
  const [writing, setWriting] = useState(false);
  const [failure, setFailure] = useState({ scope: '', text: '' });
  const report = (text: string) => {
    setFailure({ scope, text });
  };
  const { editor, attaching, send, scope } = useComposerEditor({ ...draft, focused, report: onError ?? report });
  const { hasContent, attachments, sending, isShown, loading } = useStore(
    editor.store,
    useShallow((state) => ({
      hasContent: state.attachments.length > 0 || /\S/.test(state.text),
      attachments: state.attachments,
      sending: state.sending,
      loading: state.loading,
      isShown: state.scope === scope,
    })),
  );
  useComposerNotices({
    scope,
    enabled,
    isPreparing: sending === 'preparing',
    error: failure.scope === scope ? failure.text : '',
    clearError() {
      report('');
    },
  });
  const keys = useRef<KeyHandler | null>(null);

  const isReady = !disabled && sending === 'no' && isShown && hasContent;
  const maySend = () => !(typeof sendDisabled === 'function' ? sendDisabled() : sendDisabled);
  const press = () => {
    if (!isReady || !maySend()) return;
    report('');
    void send(onSend);
  };

  return (
    <View style={styles.composer}>
      <AppMentionPicker
        editor={editor}
        keyHandler={(handler) => {
          keys.current = handler;
        }}
      />
      <View style={[styles.box, disabled && styles.resting, writing && styles.writing]}>
        {isShown && attachments.length > 0 && (
          <AttachmentsBar
            attachments={attachments}
            disabled={sending !== 'no'}
            onRemove={(attachment) => {
              void attaching.remove(attachment);
            }}
          />
        )}
        <View style={styles.line}>
          <InlineAppTextInput
            key={scope}
            editor={editor}
            isShown={isShown}
            placeholder={placeholder}
            editable={!disabled && !loading}
            sending={sending !== 'no'}
            focused={writing}
            onMentionKey={(key) => keys.current?.(key) === true}
            onFocus={() => {
              setWriting(true);
            }}
            onBlur={() => {
              setWriting(false);
              void editor.flush((reason) => reason || texts.draftNotSavedPlain);
            }}
          />
          {(stopActive || (busy && !writing)) && <StopButton disabled={stopDisabled} onPress={onStop} />}
        </View>
      </View>
      <SendButton label={busy ? texts.sendQueued : texts.send} enabled={isReady && maySend()} sending={sending !== 'no'} onPress={press} />
    </View>
  );
}

const useStyles = makeStyles(({ colors, spacing, size }) => ({
  composer: { flexDirection: 'row', alignItems: 'flex-end', gap: spacing.sm },
  box: {
    flex: 1,
    minWidth: 0,
    minHeight: size.inputPill,
    borderRadius: size.inputPill / 2,
    borderWidth: 1,
    borderColor: colors.hairlineStrong,
    backgroundColor: colors.bgPanel,
    overflow: 'hidden',
  },
  resting: { borderColor: colors.hairline },
  writing: { borderColor: colors.accent },
  line: { flexDirection: 'row', alignItems: 'flex-end' },
}));
