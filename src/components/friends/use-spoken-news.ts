import { useEffect, useEffectEvent, useRef } from 'react';
import { screenReader } from '../../platform/screen-reader';

interface News {
  readonly id: string;
  readonly from: string;
  readonly text: string;
}

/** Reads out what others write while one looks. Until the conversation has been read nothing is known; null: nobody else wrote. */
export function useSpokenNews(newest: News | null | undefined): void {
  const known = useRef<string | null | undefined>(undefined);
  const id = newest?.id;
  const isRead = newest !== undefined;
  const say = useEffectEvent(() => {
    if (newest) screenReader.say(`${newest.from}：${newest.text}`);
  });
  useEffect(() => {
    if (!isRead) return;
    if (id !== undefined && known.current !== undefined && known.current !== id) say();
    known.current = id ?? known.current ?? null;
  }, [isRead, id]);
}
