import { useContext } from 'react';
import { INCOMPLETE_IMAGE_PLACEHOLDER } from 'remend';
import { isLocalImageReference } from '../../features/control-plane/sessions/model/rows/image-scope';
import { ChatImage } from '../pictures/ChatImage';
import { HistoryMediaOnDemand } from '../pictures/history-media-on-demand';
import { LocalMarkdownImage } from '../pictures/LocalMarkdownImage';
import { FileName } from './FileName';
import { pictureName } from './picture-name';
import { PictureFrame } from './PictureFrame';

interface SaidPictureProps {
  readonly address: string;
  readonly name: string;
}

/**
 * A picture that a text of the assistant shows. The computer's own and those given as data show at once; one on the web could carry
 * away what the assistant has read, so it waits for a tap.
 */
export function SaidPicture({ address, name }: SaidPictureProps) {
  const isQuiet = useContext(HistoryMediaOnDemand);
  // Its address is still arriving.
  if (address === INCOMPLETE_IMAGE_PLACEHOLDER) return null;
  if (isLocalImageReference(address)) return <LocalMarkdownImage href={address} alt={name} />;
  if (!/^(?:https?:\/\/|data:image\/)/i.test(address)) return <FileName name={pictureName({ address, name })} />;
  return (
    <PictureFrame src={address} alt={name}>
      {/* Its frame has asked already. */}
      <HistoryMediaOnDemand value={isQuiet && address.startsWith('data:')}>
        <ChatImage uri={address} name={name} fit="contain" style={{ alignSelf: 'stretch', height: 180 }} />
      </HistoryMediaOnDemand>
    </PictureFrame>
  );
}
