import { View } from 'react-native';
import { answerCard } from '../../features/friends/answer-card';
import { cardTypeMeta, type AccountCard } from '../../features/friends/model/account-card';
import { showDialog } from '../../platform/dialog';
import { useTheme } from '../../theme/AppThemeProvider';
import { makeStyles } from '../../theme/make-styles';
import { friendsErrorMessage, shortTime } from '../friends/words';
import { usePress } from '../page-work/use-press';
import { useOrvoStore } from '../shell/app-core';
import { tellFailure } from '../status/tell-failure';
import { Button } from '../ui/Button';
import { Icon } from '../ui/Icon';
import { SpeechBubble } from '../ui/SpeechBubble';
import { Text } from '../ui/Text';
import { cardTexts as texts, talkTexts } from './texts';
import { useOpenLink } from './use-open-link';
import { WrittenText } from './WrittenText';

interface CardBubbleProps {
  readonly card: AccountCard;
  /** With whom it was exchanged. */
  readonly peer: string;
  /** It was answered: what is shown of it is old. */
  readonly onChanged: () => void;
}

/** A message that the account service has carried, and the one thing that can be done with it. */
export function CardBubble({ card, peer, onChanged }: CardBubbleProps) {
  const styles = useStyles();
  const { colors } = useTheme();
  const ask = useOrvoStore((state) => state.askAccount);
  const write = useOrvoStore((state) => state.writeAccount);
  const { busy, press } = usePress<'accept' | 'decline'>();
  const openLink = useOpenLink();
  const { id, type, isOwn, isOver, isOpen, content, link, at, receipt } = card;
  const { title, icon, action } = cardTypeMeta(type);
  const isInvite = type === 'app-invite';
  const answer = (name: 'accept' | 'decline') =>
    void press(name, () => answerCard({ ask, write }, peer, id, name), {
      done() {
        onChanged();
        if (name === 'decline') return;
        if (link === '') showDialog(texts.joined);
        else void openLink(link, action?.withoutLink ?? '');
      },
      failed(error) {
        tellFailure(error, talkTexts.failedAction, friendsErrorMessage(error));
        onChanged();
      },
    });
  return (
    <View style={[styles.place, isOwn && styles.own]}>
      <SpeechBubble
        isOwn={isOwn}
        by={isOwn ? talkTexts.me : undefined}
        style={[styles.bubble, isOwn && styles.ownBubble, isOver && styles.over]}
      >
        <View style={styles.head}>
          <Icon name={icon} size={14} color={colors.text2} />
          <Text variant="caption" tone="quiet" style={styles.title}>
            {title}
          </Text>
          <Text variant="tiny" tone="faint">
            {shortTime(at)}
          </Text>
        </View>
        {content !== '' && <WrittenText text={content} tone={isOver ? 'quiet' : 'plain'} />}
        {isOpen && action !== undefined && (
          <View style={styles.buttons}>
            <Button
              kind="quiet"
              label={busy === 'accept' ? texts.working : action.label}
              disabled={busy !== null}
              onPress={() => {
                if (isInvite) answer('accept');
                else void openLink(link, action.withoutLink);
              }}
              style={[styles.main, styles.agree]}
            />
            {isInvite && (
              <Button
                kind="plain"
                label={texts.refuse}
                disabled={busy !== null}
                onPress={() => {
                  answer('decline');
                }}
                style={[styles.other, styles.refuse]}
              />
            )}
          </View>
        )}
      </SpeechBubble>
      {receipt !== '' && (
        <Text variant="tiny" tone="faint" style={styles.receipt}>
          {receipt}
        </Text>
      )}
    </View>
  );
}

const useStyles = makeStyles(({ colors, spacing }) => ({
  place: { alignItems: 'flex-start', gap: spacing.xs },
  own: { alignItems: 'flex-end' },
  bubble: {
    width: 282,
    gap: spacing.sm,
    paddingTop: spacing.md,
    paddingBottom: 14,
    paddingHorizontal: 14,
  },
  ownBubble: { backgroundColor: colors.accentSoft },
  // Only the ground: at half strength its words could not be read.
  over: { backgroundColor: 'transparent' },
  head: { flexDirection: 'row', alignItems: 'center', gap: spacing.sm },
  title: { flex: 1 },
  buttons: { flexDirection: 'row', flexWrap: 'wrap', gap: spacing.sm, marginTop: spacing.xs },
  main: { flex: 2, minWidth: 112 },
  other: { flex: 1, minWidth: 80 },
  agree: { backgroundColor: colors.accentSoft },
  refuse: { backgroundColor: colors.inputFill },
  receipt: { paddingHorizontal: spacing.xs },
}));
