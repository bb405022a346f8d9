import type { Ref } from 'react';
import { View } from 'react-native';
import { fieldsOf } from '../../../lib/json';
import type { AccountCard } from '../../features/friends/model/account-card';
import type { LetterRow } from '../../features/friends/model/conversation-rows';
import type { OwnComputer } from '../../features/friends/read-computers';
import type { Talk } from '../../features/friends/read-conversation';
import { useTheme } from '../../theme/AppThemeProvider';
import { makeStyles } from '../../theme/make-styles';
import { ListNote } from '../friends/ListNote';
import { useSpokenNews } from '../friends/use-spoken-news';
import { friendsErrorMessage } from '../friends/words';
import type { Reading } from '../page-work/use-read';
import { Icon } from '../ui/Icon';
import { Spinner } from '../ui/Spinner';
import { Text } from '../ui/Text';
import { Bubble, EventPill } from './Bubble';
import { CardBubble } from './CardBubble';
import { RequestCard, ResultCard } from './RequestCard';
import { TalkList, type TalkItem, type TalkListRef } from './TalkList';
import { talkTexts as texts } from './texts';
import type { Peer } from './use-peer';

interface TimelineProps {
  readonly ref: Ref<TalkListRef>;
  readonly talk: Reading<Talk>;
  readonly peer: Peer;
  readonly isPerson: boolean;
  readonly endSpace: number;
  /** The request that is being refused. */
  readonly refusing: string | null;
  /** Those that were granted a moment ago. */
  readonly granted: readonly string[];
  readonly onRefuse: (request: string) => void;
  readonly onAgree: (request: string, computers: readonly OwnComputer[]) => void;
}

/** What was said, whichever way it came. What was read once stays while it cannot be read anew. */
export function Timeline({ ref, talk: { data, error, again }, endSpace, ...rest }: TimelineProps) {
  const styles = useStyles();
  const { colors } = useTheme();
  useSpokenNews(data === null ? undefined : newestOf(data, rest.peer));
  if (data === null) {
    return (
      <View style={[styles.middle, { paddingBottom: endSpace }]}>
        {error === null ? (
          <Spinner size="large" />
        ) : (
          <>
            <Icon name="wifi-off" size={22} color={colors.text3} />
            <Text tone="quiet" role="alert" style={styles.words}>
              {failureOf(error, rest.isPerson)}
            </Text>
          </>
        )}
      </View>
    );
  }
  const items =
    data.kind === 'cards'
      ? data.cards.map((card) => cardItem(card, rest.peer.id, () => void again()))
      : data.rows.map((row) => letterItem(row, data.computers, rest));
  if (items.length === 0) {
    return (
      <View style={[styles.middle, { paddingBottom: endSpace }]}>
        <Text tone="quiet">{data.kind === 'cards' ? texts.noCards : texts.noLetters}</Text>
      </View>
    );
  }
  if (error !== null) items.push({ id: 'trouble', length: 0, content: <ListNote kind="trouble" /> });
  return <TalkList key={data.kind} ref={ref} items={items} endSpace={endSpace} />;
}

/** What the other side has written last. */
function newestOf(talk: Talk, { name }: Peer) {
  const letter = talk.kind === 'cards' ? undefined : talk.rows.findLast((row) => row.kind === 'text' && row.delivery === null);
  return letter?.kind === 'text' && letter.text !== null ? { id: letter.id, from: name, text: letter.text } : null;
}

function failureOf(error: unknown, isPerson: boolean): string {
  if (!isPerson) return texts.unreadable;
  return fieldsOf(error)['status'] === 404 ? texts.nobody : friendsErrorMessage(error, texts.failed);
}

const cardItem = (card: AccountCard, peer: string, onChanged: () => void): TalkItem => ({
  id: card.id,
  length: card.content.length,
  content: <CardBubble card={card} peer={peer} onChanged={onChanged} />,
});

type Answering = Pick<TimelineProps, 'peer' | 'refusing' | 'granted' | 'onRefuse' | 'onAgree'>;

function letterItem(row: LetterRow, computers: readonly OwnComputer[], answering: Answering): TalkItem {
  const { peer, refusing, granted, onRefuse, onAgree } = answering;
  const { id } = row;
  switch (row.kind) {
    case 'event':
      return { id, length: 0, content: <EventPill isOpened={row.isOpened} /> };
    case 'result':
      return { id, length: 0, content: <ResultCard state={row.state} devices={row.devices} /> };
    case 'request': {
      const isGranted = !row.isOwn && row.answer === null && granted.includes(row.cardId);
      return {
        id,
        length: row.reason.length,
        content: (
          <RequestCard
            row={isGranted ? { ...row, answer: 'approved' } : row}
            from={peer.name}
            computers={computers}
            isRefusing={refusing === row.cardId}
            onRefuse={() => {
              onRefuse(row.cardId);
            }}
            onAgree={(chosen) => {
              onAgree(row.cardId, chosen);
            }}
          />
        ),
      };
    }
    case 'text':
      return { id, length: row.text?.length ?? 0, content: <Bubble row={row} peer={peer} /> };
  }
}

const useStyles = makeStyles(({ spacing }) => ({
  middle: { flex: 1, alignItems: 'center', justifyContent: 'center', gap: spacing.md, paddingHorizontal: spacing.xxl },
  words: { textAlign: 'center' },
}));
