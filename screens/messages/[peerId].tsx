import { LaterPage } from '../../src/components/shell/LaterPage';
import { shellTexts } from '../../src/components/shell/texts';

export default function CardConversationScreen() {
  return <LaterPage title={shellTexts.pages.messages} />;
}
