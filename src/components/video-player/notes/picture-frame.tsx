import type { ReactNode } from 'react';
import type { NoteSnapshot } from '../../../shared/records/note.ts';

const wide = 16 / 9;

type PictureFrameProps = { snapshot: NoteSnapshot | null | undefined; maxHeight: string; children: ReactNode };

/** As large as the room allows, in the picture's own shape: a drawing over it would be off its marks otherwise. */
export function PictureFrame({ snapshot, maxHeight, children }: PictureFrameProps) {
  const aspectRatio = snapshot?.aspect ?? wide;
  return (
    <span
      className="relative mx-auto block overflow-hidden"
      style={{ aspectRatio, width: `min(100%, calc(${maxHeight} * ${aspectRatio}))` }}
    >
      {children}
    </span>
  );
}
