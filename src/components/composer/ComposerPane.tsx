import { useRef, useState } from 'react';
import { View } from 'react-native';
import { useStore } from 'zustand';
import { useShallow } from 'zustand/react/shallow';
import { makeStyles } from '../../theme/make-styles';
import { useLasting } from '../page-work/use-lasting';
import { useOrvoStore } from '../shell/app-core';
import { AppMentionPicker, type KeyHandler } from './AppMentionPicker';
import { AttachmentsBar } from './AttachmentsBar';
import { AttachSheet } from './AttachSheet';
import type { EditorProps } from './composer-editor';
import { AddButton, SendButton, StopButton, VoiceSwitch } from './ComposerButtons';
import { InlineAppTextInput } from './InlineAppTextInput';
import type { OnSend } from './send-draft';
import { composerTexts as texts, voiceTexts } from './texts';
import { openPool, useComposerEditor, type DraftProps } from './use-composer-editor';
import { useComposerNotices } from './use-composer-notices';
import { useVoice } from './voice/use-voice';
import { VoiceLine } from './voice/VoiceLine';

export interface ComposerProps extends DraftProps {
  /** Orvo is answering: what is sent waits for the end. */
  readonly busy: boolean;
  readonly stopActive?: boolean;
  readonly stopDisabled?: boolean;
  /** The stop was pressed, and the computer is about to. */
  readonly stopping?: boolean;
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

interface Failure {
  readonly scope: string;
  readonly text: string;
  readonly isOffline: boolean;
  /** Names of the files without which the rest can go. */
  readonly holdingUp: readonly string[];
}

/** So long a finger may be on its way to a button that has just gone. */
const FINGER_MS = 600;

export function ComposerPane(props: ComposerPaneProps) {
  const { busy, stopActive = false, stopDisabled = false, stopping = false, disabled = false, sendDisabled = false } = props;
  const { placeholder = texts.placeholder, onSend, onStop, onError, focused, enabled, ...draft } = props;
  const styles = useStyles();
  const [writing, setWriting] = useState(false);
  const [speaks, setSpeaks] = useState(false);
  const [held, setHeld] = useState(false);
  const isOffline = useOrvoStore(({ networkType }) => networkType === 'none');
  const [failure, setFailure] = useState<Failure>({ scope: '', text: '', isOffline: false, holdingUp: [] });
  const report: EditorProps['report'] = (text, holdingUp = []) => {
    setFailure({ scope, text, isOffline, holdingUp: holdingUp.map(({ name }) => name) });
  };
  const { editor, attaching, picking, progress, send, context, scope, mayAttach, isPlacing } = useComposerEditor({
    ...draft,
    focused,
    report: onError ?? report,
  });
  // What failed for want of a network says so no longer once there is one.
  if (failure.isOffline && !isOffline) report('');
  const voice = useVoice(editor, context, focused);
  const isWritingDown = useStore(voice.store, ({ phase }) => phase === 'transcribing');
  const { hasText, hasContent, attachments, sending, isShown, loading } = useStore(
    editor.store,
    useShallow((state) => ({
      hasText: /\S/.test(state.text),
      hasContent: state.attachments.length > 0 || /\S/.test(state.text),
      attachments: state.attachments,
      sending: state.sending,
      loading: state.loading,
      isShown: state.scope === scope,
    })),
  );
  const { shares, isPaid } = useStore(progress);
  useComposerNotices({
    scope,
    enabled,
    isPreparing: sending === 'preparing',
    isWritingDown,
    error: failure.scope === scope ? failure.text : '',
    holdingUp: failure.holdingUp,
    sendRest() {
      press(true);
    },
    clearError() {
      report('');
    },
    isPaid,
    clearPaid() {
      progress.setState({ isPaid: false });
    },
  });
  const keys = useRef<KeyHandler | null>(null);
  const [choosing, setChoosing] = useState(false);
  const [original, setOriginal] = useState(false);

  const isReady = !disabled && sending === 'no' && isShown && hasContent;
  const maySend = () => !(typeof sendDisabled === 'function' ? sendDisabled() : sendDisabled);
  /** `partly`: files that cannot go now stay here. */
  const press = (partly = false) => {
    if (!isReady || !maySend()) return;
    report('');
    void send(onSend, partly);
  };

  // Where the stop stood, a draft is sent: whoever reaches for it as the answer ends presses nothing.
  const hasJustEnded = !useLasting(!busy, FINGER_MS, true) && !busy && !writing;
  const showsStop = stopActive || (busy && !writing) || hasJustEnded;
  const maySendNow = isReady && maySend();
  const sendButton = {
    label: busy ? texts.sendQueued : texts.send,
    enabled: maySendNow,
    sending: sending !== 'no',
    onPress: () => press(),
  };

  return (
    <View style={styles.composer}>
      {!speaks && (
        <AppMentionPicker
          editor={editor}
          keyHandler={(handler) => {
            keys.current = handler;
          }}
        />
      )}
      <View style={[styles.box, disabled && styles.resting, writing && styles.writing, held && styles.held]}>
        {isShown && attachments.length > 0 && (
          <AttachmentsBar
            attachments={attachments}
            progress={shares}
            disabled={sending !== 'no'}
            onRemove={(attachment) => {
              void attaching.remove(attachment);
            }}
          />
        )}
        {speaks ? (
          <VoiceLine
            voice={voice}
            disabled={disabled}
            hasText={hasText}
            held={held}
            onHold={setHeld}
            onKeyboard={() => {
              // What was said still arrives.
              voice.end();
              setSpeaks(false);
            }}
          />
        ) : (
          <View style={styles.line}>
            <InlineAppTextInput
              key={scope}
              editor={editor}
              isShown={isShown}
              placeholder={placeholder}
              editable={!disabled && !loading}
              sending={sending !== 'no'}
              focused={writing}
              staysOnTab={busy && maySendNow}
              onMentionKey={(key) => keys.current?.(key) === true}
              onFocus={() => {
                setWriting(true);
              }}
              onBlur={() => {
                setWriting(false);
                void editor.flush((reason) => reason || texts.draftNotSavedPlain);
              }}
            />
            {!writing && (
              <VoiceSwitch
                icon="mic"
                label={voiceTexts.toVoice}
                disabled={disabled || sending !== 'no'}
                onPress={() => {
                  setSpeaks(true);
                }}
              />
            )}
            {showsStop && <StopButton busy={stopping} disabled={stopDisabled || hasJustEnded} onPress={onStop} />}
            {!writing && !showsStop && (maySendNow || sending !== 'no') && <SendButton small {...sendButton} />}
          </View>
        )}
      </View>
      {writing && !speaks ? (
        <SendButton {...sendButton} />
      ) : (
        <AddButton
          busy={isPlacing}
          disabled={disabled || sending !== 'no' || !mayAttach}
          onPress={() => {
            report('');
            setChoosing(true);
          }}
        />
      )}
      {choosing && (
        <AttachSheet
          picking={picking}
          original={original}
          onOriginal={setOriginal}
          onClose={() => {
            setChoosing(false);
          }}
          onOpenHeavyPool={openPool}
        />
      )}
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
  held: { borderColor: colors.accent, backgroundColor: colors.accentSoft },
  line: { flexDirection: 'row', flexWrap: 'wrap', alignItems: 'flex-end', justifyContent: 'flex-end' },
}));
