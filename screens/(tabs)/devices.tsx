import { ProfileScreen } from '../../src/components/profile/ProfileScreen';

export default ProfileScreen;
