export { NotFoundPage as default } from '../src/components/shell/NotFoundPage';
