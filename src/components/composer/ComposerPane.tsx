import { useRef, useState } from 'react';
import { View } from 'react-native';
import { makeStyles } from '../../theme/make-styles';
import { useLinger } from '../page-work/use-linger';
import { AppMentionPicker, type KeyHandler } from './AppMentionPicker';
import { AttachmentsBar } from './AttachmentsBar';
import { AttachSheet } from './AttachSheet';
import { AddButton, SendButton, StopButton, VoiceSwitch } from './ComposerButtons';
import { InlineAppTextInput } from './InlineAppTextInput';
import { composerTexts as texts, voiceTexts } from './texts';
import { useComposer, type ComposerPlace, type ComposerWork } from './use-composer';
import { openPool } from './use-composer-editor';
import { VoiceLine } from './voice/VoiceLine';

export interface ComposerProps extends ComposerWork {
  readonly stopActive?: boolean;
  readonly stopDisabled?: boolean;
  /** The stop was pressed, and the computer is about to. */
  readonly stopping?: boolean;
  readonly placeholder?: string;
  readonly onStop: () => void;
}

/** How long a finger may be on its way to a button that has just gone. */
const FINGER_MS = 600;

export function ComposerPane({
  stopActive = false,
  stopDisabled = false,
  stopping = false,
  placeholder = texts.placeholder,
  onStop,
  ...work
}: ComposerProps & ComposerPlace) {
  const { busy, disabled = false } = work;
  const styles = useStyles();
  const [writing, setWriting] = useState(false);
  const [speaks, setSpeaks] = useState(false);
  const [held, setHeld] = useState(false);
  const { editor, voice, scope, attachments, isShown, isSending, sendButton, clearError, ...desk } = useComposer(work);
  const keys = useRef<KeyHandler | null>(null);
  const [choosing, setChoosing] = useState(false);
  const [original, setOriginal] = useState(false);

  // Where the stop stood, a draft is sent: whoever reaches for it as the answer ends presses nothing.
  const stops = busy && !writing;
  const hasJustEnded = useLinger(stops, FINGER_MS) && !busy && !writing;
  const showsStop = stopActive || stops || hasJustEnded;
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
            progress={desk.shares}
            disabled={isSending}
            onRemove={(attachment) => {
              void desk.attaching.remove(attachment);
            }}
          />
        )}
        {speaks ? (
          <VoiceLine
            voice={voice}
            disabled={disabled}
            hasText={desk.hasText}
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
              editable={!disabled && !desk.isLoading}
              sending={isSending}
              focused={writing}
              staysOnTab={busy && sendButton.enabled}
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
                disabled={disabled || isSending}
                onPress={() => {
                  setSpeaks(true);
                }}
              />
            )}
            {showsStop && <StopButton busy={stopping} disabled={stopDisabled || hasJustEnded} onPress={onStop} />}
            {!writing && !showsStop && (sendButton.enabled || isSending) && <SendButton small {...sendButton} />}
          </View>
        )}
      </View>
      {writing && !speaks ? (
        <SendButton {...sendButton} />
      ) : (
        <AddButton
          busy={desk.isPlacing}
          disabled={disabled || isSending || !desk.mayAttach}
          onPress={() => {
            clearError();
            setChoosing(true);
          }}
        />
      )}
      {choosing && (
        <AttachSheet
          picking={desk.picking}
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
