import { useContext } from 'react';
import { INCOMPLETE_IMAGE_PLACEHOLDER } from 'remend';
import { isLocalImageReference } from '../../features/control-plane/sessions/model/rows/image-scope';
import { NamedPicture } from '../pictures/NamedPicture';
import { Picture } from '../pictures/Picture';
import { QuietPictures } from '../pictures/quiet-pictures';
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
  const isQuiet = useContext(QuietPictures);
  // Its address is still arriving.
  if (address === INCOMPLETE_IMAGE_PLACEHOLDER) return null;
  if (isLocalImageReference(address)) return <NamedPicture href={address} alt={name} />;
  if (!/^(?:https?:\/\/|data:image\/)/i.test(address)) return <FileName name={pictureName({ address, name })} />;
  return (
    <PictureFrame src={address} alt={name}>
      {/* Its frame has asked already. */}
      <QuietPictures value={isQuiet && address.startsWith('data:')}>
        <Picture uri={address} name={name} fit="contain" style={{ alignSelf: 'stretch', height: 180 }} />
      </QuietPictures>
    </PictureFrame>
  );
}
