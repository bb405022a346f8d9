import { ConversationScreen } from '../../src/components/conversation/ConversationScreen';

export default ConversationScreen;
