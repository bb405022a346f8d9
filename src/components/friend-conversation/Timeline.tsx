import type { Ref } from 'react';
import { View } from 'react-native';
import { fieldsOf } from '../../../lib/json';
import type { GrantStates } from '../../features/friends/grants';
import type { TalkRow } from '../../features/friends/model/one-timeline';
import type { OwnComputer } from '../../features/friends/read-computers';
import { useTheme } from '../../theme/AppThemeProvider';
import { makeStyles } from '../../theme/make-styles';
import { ListNote } from '../friends/ListNote';
import { useSpokenNews } from '../friends/use-spoken-news';
import { friendsErrorMessage } from '../friends/words';
import { Icon } from '../ui/Icon';
import { Spinner } from '../ui/Spinner';
import { Text } from '../ui/Text';
import { Bubble, EventPill } from './Bubble';
import { CardBubble } from './CardBubble';
import { RequestCard, ResultCard } from './RequestCard';
import { TalkList, type TalkItem, type TalkListRef } from './TalkList';
import { talkTexts as texts } from './texts';
import type { Peer } from './use-peer';
import type { useTalk } from './use-talk';

interface TimelineProps {
  readonly ref: Ref<TalkListRef>;
  readonly talk: ReturnType<typeof useTalk>;
  readonly peer: Peer;
  readonly isPerson: boolean;
  readonly endSpace: number;
  /** The request that is being refused. */
  readonly refusing: string | null;
  /** What is known of requests before their letters say it. */
  readonly granted: GrantStates;
  readonly onRefuse: (request: string) => void;
  readonly onAgree: (request: string, computers: readonly OwnComputer[]) => void;
}

/** What was said, whichever way it came. What was read once stays while it cannot be read anew. */
export function Timeline({ ref, talk, endSpace, ...rest }: TimelineProps) {
  const styles = useStyles();
  const { colors } = useTheme();
  const { rows, error, way, isAway } = talk;
  useSpokenNews(rows === null || talk.loading ? undefined : newestOf(rows, rest.peer));
  if (rows === null) {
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
  if (rows.length === 0) {
    return (
      <View style={[styles.middle, { paddingBottom: endSpace }]}>
        <Text tone="quiet" style={styles.words}>
          {isAway ? texts.lettersAway : way === 'cards' ? texts.noCards : texts.noLetters}
        </Text>
      </View>
    );
  }
  const items = rows.map((row) => itemOf(row, talk, rest));
  // Where the letters end that are known, others may be missing.
  if (isAway) {
    const content = <EventPill text={texts.lettersAway} />;
    items.splice(rows.findLastIndex(({ kind }) => kind !== 'card') + 1, 0, { id: 'away', length: 0, content });
  }
  if (error !== null) items.push({ id: 'trouble', length: 0, content: <ListNote kind="trouble" /> });
  return <TalkList key={rest.isPerson ? 'person' : way} ref={ref} items={items} endSpace={endSpace} />;
}

/** What the other side has written last. */
function newestOf(rows: readonly TalkRow[], { name }: Peer) {
  const words = rows.flatMap((row) => {
    if (row.kind === 'card') return row.card.isOwn ? [] : { id: row.id, text: row.card.content };
    return row.kind === 'text' && row.delivery === null && row.text !== null ? { id: row.id, text: row.text } : [];
  });
  const newest = words.at(-1);
  return newest === undefined ? null : { ...newest, from: name };
}

function failureOf(error: unknown, isPerson: boolean): string {
  if (!isPerson) return texts.unreadable;
  return fieldsOf(error)['status'] === 404 ? texts.nobody : friendsErrorMessage(error, texts.failed);
}

type Answering = Pick<TimelineProps, 'peer' | 'refusing' | 'granted' | 'onRefuse' | 'onAgree'>;

function itemOf(row: TalkRow, { computers, again }: TimelineProps['talk'], answering: Answering): TalkItem {
  const { peer, refusing, granted, onRefuse, onAgree } = answering;
  const { id } = row;
  switch (row.kind) {
    case 'event':
      return { id, length: 0, content: <EventPill text={row.isOpened ? texts.opened : texts.event} /> };
    case 'result':
      return { id, length: 0, content: <ResultCard state={row.state} devices={row.devices} /> };
    case 'request': {
      const state = row.isOwn ? undefined : granted.get(row.cardId);
      const answer = row.answer ?? (state === undefined ? null : state === 'unsure' ? state : 'approved');
      return {
        id,
        length: row.reason.length,
        content: (
          <RequestCard
            row={row}
            answer={answer}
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
    case 'card':
      return { id, length: row.card.content.length, content: <CardBubble card={row.card} peer={peer.id} onChanged={() => void again()} /> };
  }
}

const useStyles = makeStyles(({ spacing }) => ({
  middle: { flex: 1, alignItems: 'center', justifyContent: 'center', gap: spacing.md, paddingHorizontal: spacing.xxl },
  words: { textAlign: 'center' },
}));
