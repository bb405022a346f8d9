import { useCallback, useRef, useState } from 'react';
import { View, type ScrollView } from 'react-native';
import type { AskDialogQuestion } from '../../../features/control-plane/prompts/model/ask/ask-dialog';
import { validAskDialogAnswer } from '../../../features/control-plane/prompts/model/ask/ask-dialog-answer';
import { makeStyles } from '../../../theme/make-styles';
import { useGrowing } from '../../page-work/use-growing';
import { answerItem, answerRow, entryError, firstEntries, QUESTIONS_AT_ONCE } from '../ask-entries';
import { QuestionDialog, type QuestionModalProps } from '../QuestionDialog';
import { useRequestEntries } from '../use-request-entries';
import { useTimeLimit } from '../use-time-limit';
import { AskField, type FieldPlace } from './AskField';
import { AskHtmlContent } from './AskHtmlContent';

interface NativeHtmlQuestionFormProps extends QuestionModalProps {
  readonly questions: readonly AskDialogQuestion[];
}

/** A form with typed fields, one below the other or where its document places them. */
export function NativeHtmlQuestionForm({ request, questions, onSubmit, onReject, ...dialog }: NativeHtmlQuestionFormProps) {
  const styles = useStyles();
  const [entries, change] = useRequestEntries(request.id, () => firstEntries(questions));
  // Both belong to a request: the next one starts without them.
  const [refusedId, setRefusedId] = useState<string | null>(null);
  const [open, setOpen] = useState<{ readonly requestId: string; readonly at: number } | null>(null);
  const scroll = useRef<ScrollView>(null);
  const content = useRef<View>(null);
  const fields = useRef(new Map<number, FieldPlace>());

  // The same at every drawing, so that a letter draws one field.
  const keepPlace = useCallback((at: number, place: FieldPlace | null) => {
    if (place === null) fields.current.delete(at);
    else fields.current.set(at, place);
  }, []);
  const openList = useCallback(
    (at: number | null) => {
      setOpen(at === null ? null : { requestId: request.id, at });
    },
    [request.id],
  );

  const showField = (at: number) => {
    const field = fields.current.get(at);
    if (field === undefined || content.current === null) return;
    field.focus();
    field.measureLayout(content.current, (_left, top) => scroll.current?.scrollTo({ y: Math.max(0, top - ABOVE), animated: true }));
  };
  const submit = (timedOut: boolean) => {
    if (dialog.submitting) return;
    const answers = questions.map((question, at) => answerItem(question, entries[at]));
    if (validAskDialogAnswer(questions, timedOut ? { answers, timedOut } : { answers })) {
      const rows = questions.map((question, at) => answerRow(question, entries[at]));
      if (timedOut) onSubmit(rows, true);
      else onSubmit(rows);
      return;
    }
    setRefusedId(request.id);
    showField(questions.findIndex((question, at) => entryError(question, entries[at]) !== undefined));
  };
  useTimeLimit(request.id, request.timeout, dialog.active, () => {
    submit(true);
  });

  const shown = useGrowing(questions.length, QUESTIONS_AT_ONCE);
  const field = (at: number, look: { readonly prompt: boolean; readonly group: boolean }) => {
    const question = questions[at];
    const entry = entries[at];
    if (question === undefined || entry === undefined || at >= shown) return null;
    return (
      <AskField
        key={question.id}
        at={at}
        question={question}
        entry={entry}
        showPrompt={look.prompt}
        showGroup={look.group}
        refused={refusedId === request.id}
        open={open?.requestId === request.id && open.at === at}
        onPlace={keepPlace}
        onOpen={openList}
        onChange={change}
      />
    );
  };
  const layout = questions[0]?.document;
  return (
    <QuestionDialog
      {...dialog}
      requestId={request.id}
      scroll={scroll}
      onSubmit={() => {
        submit(false);
      }}
      onSkip={onReject}
    >
      <View key={request.id} ref={content} style={styles.fields}>
        {layout === undefined
          ? questions.map(({ question, group = '' }, at) =>
              field(at, { prompt: question !== group, group: group !== '' && questions[at - 1]?.group !== group }),
            )
          : null}
        {layout !== undefined && (
          <AskHtmlContent
            document={layout}
            renderField={(name, sectionTitle) => {
              const at = questions.findIndex((question) => (question.name ?? question.id) === name);
              const { control, question, group } = questions[at] ?? {};
              const isNamed = control === 'radio' || control === 'checkbox' || question === group || question === sectionTitle;
              return field(at, { prompt: !isNamed, group: false });
            }}
          />
        )}
      </View>
    </QuestionDialog>
  );
}

/** How much of what stands above a field stays in sight with it: its name. */
const ABOVE = 40;

const useStyles = makeStyles(() => ({ fields: { gap: 16 } }));
