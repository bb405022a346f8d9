export { TalkPage as default } from '../../src/components/friend-conversation/TalkPage';
