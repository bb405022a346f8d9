import type { ReactNode, Ref } from 'react';
import { ScrollView } from 'react-native';
import type { PendingQuestion } from '../../features/control-plane/prompts/model/pending-request';
import { makeStyles } from '../../theme/make-styles';
import { useIsEarly } from '../page-work/use-is-early';
import { Button } from '../ui/Button';
import { Text } from '../ui/Text';
import { DecisionDialog } from './DecisionDialog';
import { dialogTexts as texts } from './texts';

export interface QuestionModalProps {
  readonly request: PendingQuestion;
  readonly active: boolean;
  /** How many wait in this session, with the one on display. */
  readonly queueCount: number;
  readonly submitting: boolean;
  /** One row of answers for each question. */
  readonly onSubmit: (rows: readonly (readonly string[])[], timedOut?: boolean) => void;
  /** The whole of a selection that the computer asks for choice by choice. */
  readonly onSubmitMulti: (labels: readonly string[]) => void;
  readonly onReject: () => void;
}

interface QuestionDialogProps extends Pick<QuestionModalProps, 'active' | 'queueCount' | 'submitting'> {
  readonly requestId: string;
  readonly submitLabel?: string;
  /** Whether there is something to send. */
  readonly ready?: boolean;
  readonly scroll?: Ref<ScrollView>;
  readonly children: ReactNode;
  readonly onSubmit: () => void;
  readonly onSkip: () => void;
}

/** Questions that scroll between their title and the two ways to settle them. */
export function QuestionDialog({ submitting, ready = true, queueCount, ...props }: QuestionDialogProps) {
  const styles = useStyles();
  const early = useIsEarly(props.active && props.requestId);
  return (
    <DecisionDialog
      requestId={props.requestId}
      active={props.active}
      share={0.86}
      eyebrow={texts.needsAnswer}
      title={texts.question}
      foot={
        <>
          {queueCount > 1 && (
            <Text variant="caption" tone="warn" style={styles.note}>
              {texts.waitingQuestions(queueCount)}
            </Text>
          )}
          <Button
            size="large"
            label={props.submitLabel ?? texts.submit}
            disabled={submitting || !ready}
            early={early}
            style={(submitting || !ready) && styles.off}
            onPress={props.onSubmit}
          />
          <Button
            size="large"
            kind="plain"
            label={texts.skip}
            disabled={submitting}
            early={early}
            style={submitting && styles.off}
            onPress={props.onSkip}
          />
        </>
      }
    >
      {(room) => (
        <ScrollView
          ref={props.scroll}
          nestedScrollEnabled
          keyboardShouldPersistTaps="handled"
          style={[styles.scroll, { maxHeight: room }]}
          contentContainerStyle={styles.questions}
        >
          {props.children}
        </ScrollView>
      )}
    </DecisionDialog>
  );
}

const useStyles = makeStyles(({ spacing }) => ({
  scroll: { flexGrow: 0 },
  questions: { gap: 14, paddingHorizontal: spacing.xl },
  note: { paddingBottom: spacing.xs },
  off: { opacity: 0.4 },
}));
