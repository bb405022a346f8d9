import { router } from 'expo-router';
import { isInReach } from '../../features/control-plane/connection/model/how-connected';
import { failureText } from '../../features/control-plane/core/failure-text';
import { lastConversation } from '../../features/control-plane/sessions/model/state/conversation';
import { clock } from '../../platform/clock';
import { showDialog } from '../../platform/dialog';
import { sharing } from '../../platform/sharing';
import { usePress } from '../page-work/use-press';
import { useOrvoStore } from '../shell/app-core';
import { LinkRow } from '../ui/rows/LinkRow';
import { ListRow } from '../ui/rows/ListRow';
import { RowGroup } from '../ui/rows/RowGroup';
import { SectionTitle } from '../ui/rows/SectionTitle';
import { Spinner } from '../ui/Spinner';
import { dataTexts as texts } from './texts';

/** Where the computer works, and a conversation to take along. */
export function DataSection() {
  const connected = useOrvoStore(isInReach);
  const path = useOrvoStore((state) => state.runtimeConfig.workspacePath);
  const session = useOrvoStore(lastConversation);
  const [exporting, share] = useExport(session?.id ?? null);
  return (
    <>
      <SectionTitle title={texts.section} />
      <RowGroup>
        <LinkRow
          first
          icon="drive"
          title={texts.workspace.title}
          subtitle={path || texts.workspace.subtitle}
          spoken={texts.workspace.spoken}
          disabled={!connected}
          onPress={() => {
            router.push('/workspace');
          }}
        />
        <ListRow
          icon="share"
          title={texts.share.title}
          subtitle={session === undefined ? texts.share.nothing : texts.share.subtitle(session.title)}
          spoken={session === undefined ? texts.share.title : texts.share.spoken(session.title)}
          right={exporting && <Spinner />}
          disabled={session === undefined || !connected}
          onPress={share}
        />
      </RowGroup>
    </>
  );
}

/** The computer writes the document; the phone hands it on as it is. */
function useExport(sessionId: string | null): readonly [exporting: boolean, share: () => void] {
  const exportSessionHtml = useOrvoStore((state) => state.exportSessionHtml);
  const { busy, press } = usePress();

  const tell = (title: string) => (error: unknown) => {
    showDialog({ title, message: failureText(error, texts.tryAgain) });
  };
  const share = async (id: string, html: string) => {
    const name = `orvo-session-${id.slice(0, 12).replace(/[\\/]/g, '_')}-${clock.wall()}.html`;
    const file = { name, mimeType: 'text/html', content: new TextEncoder().encode(html) };
    if (await sharing.isAvailable()) await sharing.share(file, texts.shareTitle);
    else showDialog({ title: texts.noSharing });
  };
  const start = (id: string) =>
    press('export', () => exportSessionHtml(id), {
      done: (html) => void press('share', () => share(id, html), { failed: tell(texts.notShared) }),
      failed: tell(texts.notExported),
    });
  return [busy !== null, () => void (sessionId !== null && start(sessionId))];
}
