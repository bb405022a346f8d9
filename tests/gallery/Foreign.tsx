/*
 * Puts content from outside into the components of the app that would display it. `Foreign`
 * publishes its state setter as the global `showForeign`; a caller passes a `Shown`, and each
 * field that is present is drawn by its own component. A call replaces the whole former value, so
 * a field left out disappears again. Chat texts go through the real lists, not straight to a text
 * component, so they meet the same steps as in a conversation.
 */
import { useEffect, useState } from 'react';
import { View } from 'react-native';
import { AvatarImage } from '../../src/components/account/AvatarImage';
import { AskHtmlContent } from '../../src/components/conversation-sheets/form/AskHtmlContent';
import { PermissionModal } from '../../src/components/conversation-sheets/PermissionModal';
import { ConversationList } from '../../src/components/conversation/list/ConversationList';
import { Bubble } from '../../src/components/friend-conversation/Bubble';
import { TalkList } from '../../src/components/friend-conversation/TalkList';
import { ChatStatusProvider } from '../../src/components/status/ChatStatusProvider';
import { CodeText } from '../../src/components/ui/CodeText';
import { SvgDocument } from '../../src/components/ui/images/SvgDocument';
import { Text } from '../../src/components/ui/Text';
import type { AskHtmlDocument } from '../../src/features/control-plane/prompts/model/ask/ask-html-document';
import type { PendingPermission } from '../../src/features/control-plane/prompts/model/pending-request';
import type { ChatRow } from '../../src/features/control-plane/sessions/model/rows/chat-row';
import { conversationRows } from '../../src/features/friends/model/conversation-rows';

/** What somebody else wrote, as the app would show it. */
export interface Shown {
  /**
   * Drawn as a finished answer, not as one still streaming.
   */
  readonly answer?: string;
  /**
   * Already in the form that the dialog takes; no normalizer runs here.
   */
  readonly asked?: PendingPermission;
  readonly command?: string;
  /**
   * The source of an SVG, handed on as text.
   */
  readonly drawing?: string;
  /**
   * Handed to `AvatarImage` unchanged, as the avatar of an account.
   */
  readonly face?: string;
  readonly form?: AskHtmlDocument;
  /** Of a friend. */
  readonly letters?: readonly string[];
  /** Their assistant has written them. */
  readonly byAgent?: boolean;
  /** What was written at the computer. */
  readonly prompt?: string;
}

declare global {
  // Has to be `var`: a `let` or `const` in a global declaration would not become a property of
  // `globalThis`, and the assignment in `Foreign` would not compile.
  var showForeign: (shown: Shown) => void;
}

const nothing = () => undefined;
const handlers = {};
/**
 * Given to the drawing and to the face as fallback. When these words appear, the component has not
 * shown the content itself.
 */
const instead = <Text>instead of it</Text>;

/** Empty until `showForeign` is called, by a test or by hand. */
export function Foreign() {
  // The fields are compared with undefined, so an empty string is still drawn. Only `byAgent` has
  // a default, as it describes the letters and shows nothing alone.
  const [{ answer, asked, command, drawing, face, form, letters, byAgent = false, prompt }, show] = useState<Shown>({});
  // Runs after the first commit, so a caller has to wait until the function is there. The setter
  // keeps its identity, and once is enough.
  useEffect(() => {
    globalThis.showForeign = show;
  }, []);
  // An answer or a prompt has its own text as key: another text mounts a new list, and nothing
  // that the old one had measured or remembered carries over.
  return (
    <View style={{ height: 800 }}>
      {answer !== undefined && <Row key={answer} row={{ kind: 'assistant', id: 'a', messageId: 'm', text: answer, streaming: false }} />}
      {prompt !== undefined && <Row key={prompt} row={{ kind: 'user', id: 'a', parts: [{ type: 'text', text: prompt }] }} />}
      {asked !== undefined && (
        <ChatStatusProvider route="/">
          <PermissionModal request={asked} active queueCount={1} submitting={false} onRespond={nothing} />
        </ChatStatusProvider>
      )}
      {command !== undefined && <CodeText>{command}</CodeText>}
      {drawing !== undefined && (
        <View style={{ height: 180 }}>
          <SvgDocument xml={drawing} fallback={instead} />
        </View>
      )}
      {face !== undefined && (
        <AvatarImage avatar={face} accountBaseUrl="" fallback={instead} style={{ width: 300, height: 300, borderRadius: 9 }} />
      )}
      {letters !== undefined && (
        <ChatStatusProvider route="/">
          <Letters letters={letters} byAgent={byAgent} />
        </ChatStatusProvider>
      )}
      {form !== undefined && <AskHtmlContent document={form} renderField={nothing} />}
    </View>
  );
}

/**
 * A conversation of a single row. The ids are the same each time, which does no harm as the list
 * never holds two.
 */
const Row = ({ row }: { readonly row: ChatRow }) => (
  <ConversationList rows={[row]} handlers={handlers} endSpace={0} onOldest={nothing} onNewest={nothing} />
);

const friend = { id: '7', name: 'Mara', shownName: 'Mara', avatar: '', known: null, online: undefined };

/**
 * Treats the letters as received ones. The index serves as number and as time, so three letters
 * get 0, 1 and 2 and keep their order.
 */
function Letters({ letters, byAgent }: Required<Pick<Shown, 'letters' | 'byAgent'>>) {
  const senderRole = byAgent ? 'agent' : 'user';
  const rows = conversationRows(letters.map((text, seq) => ({ seq, direction: 'in', senderRole, text, createdAt: seq })));
  // Rows of another kind than `text` are dropped, for `Bubble` is used here for text alone. A row
  // without text counts as length 0.
  const items = rows.flatMap((row) =>
    row.kind === 'text' ? [{ id: row.id, length: row.text?.length ?? 0, content: <Bubble row={row} peer={friend} /> }] : [],
  );
  return <TalkList items={items} endSpace={0} />;
}
