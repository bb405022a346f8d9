import { useEffect, useEffectEvent, useState } from 'react';
import { abortError } from '../../../lib/coded-error';
import { http } from '../../platform/http';
import { Picture } from '../ui/images/Picture';
import type { RemotePictureProps } from './remote-picture-props';

const fill = { width: '100%', height: '100%' } as const;

/** A browser's pictures send no headers. With some it is fetched, and shown from the page's own memory as long as it stands there. */
export function RemotePicture({ address, headers, onError }: RemotePictureProps) {
  const { Authorization: authorization } = headers;
  const fetched = useFetched(authorization === undefined ? null : address, authorization ?? '', onError);
  const uri = authorization === undefined ? address : fetched;
  return uri !== null && <Picture uri={uri} style={fill} onError={onError} />;
}

function useFetched(address: string | null, authorization: string, onError: () => void): string | null {
  const [shown, setShown] = useState<string | null>(null);
  const failed = useEffectEvent(onError);
  useEffect(() => {
    if (address === null) return undefined;
    const life = new AbortController();
    let own: string | null = null;
    const read = async () => {
      const request = { url: address, method: 'GET', headers: { authorization }, signal: life.signal, refuseRedirects: true } as const;
      const reply = await http.request(request);
      if (reply.status !== 200) throw new Error('picture_refused');
      const blob = new Blob([(await reply.bytes()) as Uint8Array<ArrayBuffer>], { type: reply.headers['content-type'] ?? '' });
      if (life.signal.aborted) return;
      own = URL.createObjectURL(blob);
      setShown(own);
    };
    read().catch(() => {
      if (!life.signal.aborted) failed();
    });
    return () => {
      life.abort(abortError('request_aborted'));
      if (own !== null) URL.revokeObjectURL(own);
    };
  }, [address, authorization]);
  return shown;
}
