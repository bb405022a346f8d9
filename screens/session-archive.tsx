import { LaterPage } from '../src/components/shell/LaterPage';
import { shellTexts } from '../src/components/shell/texts';

export default function SessionArchiveScreen() {
  return <LaterPage title={shellTexts.pages.archive} />;
}
