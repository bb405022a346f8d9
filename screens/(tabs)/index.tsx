import { Home } from '../../src/components/home/Home';

export default Home;
