import { type ReactNode, Suspense, useEffect, useState } from 'react';

/** Leaves its children out of the first picture, so that the window is there sooner. */
export function AfterPaint({ children, before }: { children: ReactNode; before?: ReactNode }) {
  const [isPainted, setIsPainted] = useState(false);
  useEffect(() => {
    const frame = requestAnimationFrame(() => setTimeout(setIsPainted, 0, true));
    return () => cancelAnimationFrame(frame);
  }, []);
  return isPainted ? <Suspense fallback={before}>{children}</Suspense> : before;
}
