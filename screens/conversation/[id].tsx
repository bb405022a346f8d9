export { ConversationPage as default } from '../../src/components/conversation/ConversationPage';
