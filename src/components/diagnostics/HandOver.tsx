import { isOutcomeUnknown } from '../../../lib/write-or-find';
import { buildFullDiagnostics } from '../../features/control-plane/diagnostics/model/full-report';
import { clipboard } from '../../platform/clipboard';
import { clock } from '../../platform/clock';
import { showDialog } from '../../platform/dialog';
import { sharing } from '../../platform/sharing';
import { useBriefly } from '../page-work/use-briefly';
import { usePress } from '../page-work/use-press';
import { useOrvoStore } from '../shell/app-core';
import { LongButton } from './LongButton';
import { pageTexts as texts } from './page-texts';

const DONE_MS = 2000;
const SENT_MS = 4000;

/** All of it as one text, which is made when somebody wants it: copied, shared, or sent to the computer by a direct road. */
export function HandOver() {
  const gatherDiagnostics = useOrvoStore((state) => state.gatherDiagnostics);
  const handOver = useOrvoStore((state) => state.handOverDiagnostics);
  const copying = usePress();
  const sharingFile = usePress();
  const sending = usePress();
  const [copied, sayCopied] = useBriefly<string>();
  const [shared, sayShared] = useBriefly<string>();
  const [sent, saySent] = useBriefly<'sent' | 'notSent' | 'unconfirmed'>();

  const report = async () => buildFullDiagnostics(await gatherDiagnostics());
  const copy = async () => {
    await clipboard.setText(await report());
  };
  const share = async () => {
    const content = new TextEncoder().encode(await report());
    await sharing.share({ name: `orvo-diag-${clock.wall()}.json.txt`, mimeType: 'text/plain', content }, texts.shareTitle);
  };
  const send = async () => {
    await handOver(await report());
  };
  return (
    <>
      <LongButton
        label={copied ?? texts.copy}
        onPress={() =>
          void copying.press('copy', copy, {
            done() {
              sayCopied(texts.copied, DONE_MS);
            },
          })
        }
      />
      <LongButton
        label={shared ?? texts.share}
        onPress={() =>
          void sharingFile.press('share', share, {
            done() {
              sayShared(texts.shared, DONE_MS);
            },
            failed() {
              showDialog(texts.notShared);
            },
          })
        }
      />
      <LongButton
        failed={sent !== null && sent !== 'sent'}
        label={texts[sent ?? 'send']}
        disabled={sending.busy !== null}
        onPress={() =>
          void sending.press('send', send, {
            done() {
              saySent('sent', SENT_MS);
            },
            failed(error) {
              saySent(isOutcomeUnknown(error) ? 'unconfirmed' : 'notSent', SENT_MS);
            },
          })
        }
      />
    </>
  );
}
