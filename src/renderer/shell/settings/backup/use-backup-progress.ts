import { useCallback, useEffect, useRef, useState } from 'react';
import { onAppEvent } from '../../../client/events';

/** Should a slow disk need longer for one percent, the next one shows the backup again. */
const SILENCE_MS = 5000;

/**
 * How far the backup is that is being written, or null. `follow` shows one from its call to its answer. Others are
 * written on schedule, and nobody says when they have ended: they count as ended at 100 %, or when they fall silent.
 * `onEnd` runs after either, once the file is in its place.
 */
export function useBackupProgress(onEnd: () => void) {
  const [progress, setProgress] = useState<number | null>(null);
  const isFollowing = useRef(false);
  const silence = useRef<ReturnType<typeof setTimeout>>(undefined);

  const end = useCallback(() => {
    setProgress(null);
    onEnd();
  }, [onEnd]);

  useEffect(() => {
    const unsubscribe = onAppEvent('backup:progress', ({ percent }) => {
      clearTimeout(silence.current);
      setProgress(percent < 100 || isFollowing.current ? percent : null);
      if (!isFollowing.current) silence.current = setTimeout(end, SILENCE_MS);
    });
    return () => {
      unsubscribe();
      clearTimeout(silence.current);
    };
  }, [end]);

  async function follow<Result>(write: () => Promise<Result>): Promise<Result> {
    clearTimeout(silence.current);
    isFollowing.current = true;
    setProgress(0);
    try {
      return await write();
    } finally {
      isFollowing.current = false;
      end();
    }
  }

  return { progress, follow };
}
