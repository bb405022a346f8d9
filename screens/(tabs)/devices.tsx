export { Profile as default } from '../../src/components/profile/Profile';
