export { InvitePage as default } from '../../src/components/friends/InvitePage';
