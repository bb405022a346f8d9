import { PlainConversation } from '../../src/components/home/PlainConversation';

export default PlainConversation;
