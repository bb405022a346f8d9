import { View } from 'react-native';
import { askDoneOption } from '../../features/control-plane/prompts/model/multi-select';
import type { PendingQuestion, QuestionChoice } from '../../features/control-plane/prompts/model/pending-request';
import { makeStyles } from '../../theme/make-styles';
import { useGrowing } from '../page-work/use-growing';
import { CodeText } from '../ui/CodeText';
import { Text } from '../ui/Text';
import { TextField } from '../ui/TextField';
import { type AskEntry, isComplete, isSelection, isSeveral, QUESTIONS_AT_ONCE, rowWithText, toggled } from './ask-entries';
import { OptionRow } from './OptionRow';
import { QuestionDialog, type QuestionModalProps } from './QuestionDialog';
import { dialogTexts as texts } from './texts';
import { useRequestEntries } from './use-request-entries';

const firstEntries = ({ questions }: PendingQuestion): readonly AskEntry[] =>
  questions.map(({ selectedOptions = [] }) => ({ chosen: selectedOptions, text: '' }));

/** Plain questions: options to choose from, and room for an answer of one's own. */
export function LegacyQuestionModal({ request, onSubmit, onSubmitMulti, onReject, ...dialog }: QuestionModalProps) {
  const [entries, change] = useRequestEntries(request.id, () => firstEntries(request));
  const isOneSelection = isSelection(request);
  const rows = entries.map(rowWithText);
  const shown = useGrowing(request.questions.length, QUESTIONS_AT_ONCE);
  const selected = rows[0] ?? [];
  return (
    <QuestionDialog
      {...dialog}
      requestId={request.id}
      submitLabel={isOneSelection ? texts.confirm(selected.length) : texts.submit}
      ready={isOneSelection || isComplete(request, entries)}
      onSubmit={() => {
        if (isOneSelection) onSubmitMulti(selected);
        else onSubmit(rows);
      }}
      onSkip={onReject}
    >
      {request.questions.slice(0, shown).map((question, at) => (
        <PlainQuestion
          key={at}
          request={request}
          question={question}
          entry={entries[at]}
          onChange={(make) => {
            change(at, make);
          }}
        />
      ))}
    </QuestionDialog>
  );
}

interface PlainQuestionProps {
  readonly request: PendingQuestion;
  readonly question: QuestionChoice;
  readonly entry: AskEntry | undefined;
  readonly onChange: (make: (entry: AskEntry) => AskEntry) => void;
}

function PlainQuestion({ request, question, entry, onChange }: PlainQuestionProps) {
  const styles = useStyles();
  const { header, question: words, options, custom } = question;
  const several = isSeveral(request, question);
  const isAsk = request.nativeAsk !== undefined;
  const done = several && !isAsk ? askDoneOption(question) : undefined;
  const prompt = words === header ? '' : words.startsWith(`${header}\n`) ? words.slice(header.length + 1) : words;

  const choose = (label: string) => {
    onChange(({ chosen, text }) =>
      several ? { chosen: toggled(chosen, label), text } : { chosen: chosen.includes(label) ? [] : [label], text: '' },
    );
  };
  const write = (text: string) => {
    onChange(({ chosen }) => ({ chosen: isAsk && !several && text !== '' ? [] : chosen, text }));
  };
  return (
    <View role={several ? 'group' : 'radiogroup'} aria-label={header} style={styles.question}>
      <View style={styles.words}>
        {header !== '' && (
          <CodeText variant="reading" style={styles.header}>
            {header}
          </CodeText>
        )}
        {prompt !== '' && (
          <CodeText variant="line" tone="quiet">
            {prompt}
          </CodeText>
        )}
        {several && (
          <Text variant="caption" tone="faint">
            {texts.severalPossible}
          </Text>
        )}
      </View>
      {options
        .filter(({ label }) => label !== done)
        .map(({ label, description }) => (
          <OptionRow
            key={label}
            label={label}
            description={description}
            several={several}
            chosen={entry?.chosen.includes(label) === true}
            onPress={() => {
              choose(label);
            }}
          />
        ))}
      {custom && (
        <TextField compact aria-label={texts.otherTo(header)} placeholder={texts.other} value={entry?.text ?? ''} onChangeText={write} />
      )}
    </View>
  );
}

const useStyles = makeStyles(({ spacing }) => ({
  question: { gap: spacing.sm },
  words: { gap: spacing.xxs, paddingBottom: spacing.xxs },
  header: { fontWeight: '500' },
}));
