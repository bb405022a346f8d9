import { FlatList, TextInput, View } from 'react-native';
import { tellUser } from '../../../lib/coded-error';
import { capText } from '../../../lib/cut-text';
import { failureText } from '../../features/control-plane/core/failure-text';
import { readReviews, type Review } from '../../features/market/model/market-answers';
import { useTheme } from '../../theme/AppThemeProvider';
import { makeStyles } from '../../theme/make-styles';
import { useRead } from '../page-work/use-read';
import { useOrvoStore } from '../shell/app-core';
import { Button } from '../ui/Button';
import { Pressable } from '../ui/Pressable';
import { Spinner } from '../ui/Spinner';
import { Text } from '../ui/Text';
import type { Task } from './AppActionSheet';
import { BackToDetails } from './BackToDetails';
import { menuTexts as texts } from './texts';

const STARS = [1, 2, 3, 4, 5];
/** Of a review: whoever has written more is no help to others. */
const LONGEST = 2000;

interface AppReviewsProps {
  readonly id: string;
  /** What its user is writing; without a star until one is chosen. */
  readonly own: Review;
  readonly onWrite: (own: Review) => void;
  readonly isBusy: boolean;
  readonly run: Task;
  readonly onBack: () => void;
}

/** What others say of an app, and the user's own word. */
export function AppReviews({ id, own, onWrite, isBusy, run, onBack }: AppReviewsProps) {
  const styles = useStyles();
  const { ink } = useTheme();
  const ask = useOrvoStore((state) => state.readComputer);
  const review = useOrvoStore((state) => state.reviewApp);
  const read = async () => readReviews(await ask((calls) => calls.appReviews(id)));
  const reviews = useRead(read, true);
  const submit = async () => {
    if (own.score === 0) throw tellUser(texts.rateFirst);
    await review(id, own, reviews.data);
    onWrite({ ...own, comment: '' });
    await reviews.again();
  };
  return (
    <FlatList
      data={reviews.data}
      keyExtractor={(_, at) => String(at)}
      renderItem={({ item: { score, comment } }) => (
        <View accessible style={styles.review}>
          <Text variant="line" aria-label={texts.stars(score)} style={styles.score}>
            {'★'.repeat(score)}
          </Text>
          <Text style={styles.said}>{capText(comment, LONGEST)}</Text>
        </View>
      )}
      keyboardShouldPersistTaps="handled"
      contentContainerStyle={styles.page}
      ListHeaderComponent={
        <View style={styles.own}>
          <BackToDetails onPress={onBack} />
          <View role="radiogroup" style={styles.stars}>
            {STARS.map((score) => (
              <Pressable
                key={score}
                role="radio"
                aria-label={texts.stars(score)}
                aria-checked={score === own.score}
                disabled={isBusy}
                onPress={() => {
                  onWrite({ ...own, score });
                }}
                style={styles.star}
              >
                <Text aria-hidden maxFontSizeMultiplier={1} style={[styles.sign, { color: score <= own.score ? ink.warn : ink.faint }]}>
                  ★
                </Text>
              </Pressable>
            ))}
          </View>
          <TextInput
            multiline
            aria-label={texts.comment}
            placeholder={texts.commentHint}
            placeholderTextColor={ink.faint}
            readOnly={isBusy}
            value={own.comment}
            onChangeText={(comment) => {
              onWrite({ ...own, comment });
            }}
            style={styles.comment}
          />
          <Button
            label={texts.submit}
            disabled={isBusy}
            onPress={() => {
              run(submit);
            }}
          />
        </View>
      }
      ListFooterComponent={
        <>
          {reviews.data === null && reviews.loading && <Spinner />}
          {reviews.error !== null && (
            <Text role="alert" tone="quiet" style={styles.failed}>
              {failureText(reviews.error, texts.failed)}
            </Text>
          )}
        </>
      }
    />
  );
}

const useStyles = makeStyles(({ colors, ink, fontSize, spacing, radius, size }) => ({
  page: { paddingHorizontal: spacing.xl, paddingBottom: 32 },
  own: { gap: spacing.md, paddingBottom: spacing.md },
  stars: { flexDirection: 'row', justifyContent: 'space-between', maxWidth: 260, marginLeft: -spacing.sm, marginTop: -spacing.md },
  star: { width: size.touchMin, height: size.touchMin, alignItems: 'center', justifyContent: 'center' },
  sign: { fontSize: 30, lineHeight: 44 },
  comment: {
    minHeight: 76,
    maxHeight: 160,
    paddingHorizontal: 14,
    paddingVertical: spacing.md,
    borderRadius: radius.lg,
    borderWidth: 1,
    borderColor: colors.hairline,
    backgroundColor: colors.inputFill,
    color: colors.text1,
    fontSize: fontSize.input,
    textAlignVertical: 'top',
  },
  review: { flexDirection: 'row', gap: 10, paddingVertical: spacing.md, borderTopWidth: 1, borderTopColor: colors.hairline },
  score: { width: 74, letterSpacing: 1, color: ink.warn },
  said: { flex: 1 },
  failed: { paddingVertical: spacing.md },
}));
