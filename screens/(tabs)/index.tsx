export { Home as default } from '../../src/components/home/Home';
