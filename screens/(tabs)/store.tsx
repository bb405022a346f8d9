import { LaterPage } from '../../src/components/shell/LaterPage';
import { shellTexts } from '../../src/components/shell/texts';

export default function StoreScreen() {
  return <LaterPage title={shellTexts.tabs.store} />;
}
