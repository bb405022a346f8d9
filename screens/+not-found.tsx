import { NotFoundPage } from '../src/components/shell/NotFoundPage';

export default NotFoundPage;
