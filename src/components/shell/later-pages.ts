// Pages that draw messages, and what is between people. They share most of their script: loaded one by one, the browser would get that with the first page.
export { CloudChatScreen } from '../cloud-chat/CloudChatScreen';
export { ConversationScreen } from '../conversation/ConversationScreen';
export { CardConversationScreen } from '../friend-conversation/CardConversationScreen';
export { MessagesScreen } from '../friends/MessagesScreen';
export { ClaimWaiting } from '../invites/ClaimWaiting';
export { InviteClaimScreen } from '../invites/InviteClaimScreen';
export { SessionArchiveScreen } from '../session-archive/SessionArchiveScreen';
