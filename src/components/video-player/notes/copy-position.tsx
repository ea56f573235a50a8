/*
 * A button that copies a command to the clipboard and says so for a moment. The word changes only
 * after the write has succeeded; a refusal is logged and leaves the button as it was.
 */
import { useEffect, useState } from 'react';
import { Button } from '../../kit/button.tsx';
import { usage } from '../../usage/usage.ts';

const saidMs = 1200;

type CopyPositionProps = { command: string; source: 'notebook' | 'note' };

/** For the game's console, on a practice server. */
export function CopyPosition({ command, source }: CopyPositionProps) {
  const [isCopied, setIsCopied] = useState(false);
  useEffect(() => {
    if (!isCopied) return undefined;
    // A second press while the word still shows doesn't restart this timer.
    const timer = setTimeout(() => setIsCopied(false), saidMs);
    return () => clearTimeout(timer);
  }, [isCopied]);
  const copy = async () => {
    try {
      await navigator.clipboard.writeText(command);
      setIsCopied(true);
      usage.capture('REPLAY_SETPOS_COPIED', { source });
    } catch (error) {
      console.warn('The position was not copied:', error);
    }
  };
  return (
    <Button size="small" tip={{ reason: command }} onClick={() => void copy()}>
      {isCopied ? 'Copied' : 'Copy position'}
    </Button>
  );
}
