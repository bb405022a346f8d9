import { LaterPage } from '../../src/components/shell/LaterPage';
import { shellTexts } from '../../src/components/shell/texts';

export default function AppViewShim() {
  return <LaterPage title={shellTexts.pages.app} />;
}
