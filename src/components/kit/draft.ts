import { useRef, useState } from 'react';

/**
 * A value that is edited before it is saved: the draft shows while the user is at it, and only a draft that differs
 * from the stored value is saved.
 */
export function useDraft<Value>(stored: Value, save: (value: Value) => void) {
  const [draft, setDraft] = useState<Value>();
  // Release and last change may come in one turn, before the next render.
  const latest = useRef<Value>(undefined);
  const change = (value: Value | undefined) => {
    latest.current = value;
    setDraft(value);
  };
  return {
    shown: draft ?? stored,
    change,
    isHeld: () => latest.current !== undefined,
    drop: () => change(undefined),
    settle() {
      const value = latest.current;
      change(undefined);
      if (value !== undefined && value !== stored) save(value);
    },
  };
}
