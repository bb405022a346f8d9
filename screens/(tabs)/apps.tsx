import { LaterPage } from '../../src/components/shell/LaterPage';
import { shellTexts } from '../../src/components/shell/texts';

export default function AppsScreen() {
  return <LaterPage title={shellTexts.tabs.apps} />;
}
