// Pages that draw messages. They share most of their script: loaded one by one, the browser would get that with the first page.
export { ConversationScreen } from '../conversation/ConversationScreen';
export { TalkScreen } from '../friend-conversation/TalkScreen';
export { MessagesScreen } from '../friends/MessagesScreen';
export { ArchiveScreen } from '../session-archive/ArchiveScreen';
