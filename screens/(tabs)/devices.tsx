import { Profile } from '../../src/components/profile/Profile';

export default Profile;
