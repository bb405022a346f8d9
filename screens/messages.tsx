export { MessagesPage as default } from '../src/components/friends/MessagesPage';
