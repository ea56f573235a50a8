/*
 * Shows the picture of a note being written, small in place and larger in a dialog, with the
 * drawing over it. An existing note supplies its picture by address and its snapshot; otherwise
 * these come from the composition once it is ready. Nothing renders when there is nothing to draw
 * on.
 */
import { ArrowsOutIcon } from '@phosphor-icons/react';
import { useState } from 'react';
import { IconButton } from '../../kit/button.tsx';
import { Dialog } from '../../kit/dialog.tsx';
import { DrawingOverlay } from '../pen/drawing-overlay.tsx';
import { PenBar } from '../pen/pen-bar.tsx';
import type { Composer, Composition } from './composer.ts';
import { pictureAddress, PictureData } from './note-picture.tsx';
import { PictureFrame } from './picture-frame.tsx';

const alt = 'The moment of this note';

type PictureDraftViewProps = { composer: Composer; composition: Composition };

/** The picture of the note that is being written, to draw on. */
export function PictureDraftView({ composer, composition: { picture, note } }: PictureDraftViewProps) {
  const [isLarge, setIsLarge] = useState(false);
  const isReady = picture.status === 'ready';
  const address = note && pictureAddress(note);
  const snapshot = note?.snapshot ?? (isReady ? picture.snapshot : undefined);
  if (note ? !note.snapshot : picture.status === 'none') return null;
  if (isReady && !picture.image && !picture.drawing?.length) return null;

  // Both sizes get the same pen, so they work on one drawing; only the height limit differs.
  const { pen } = composer;
  const surface = (maxHeight: string) => (
    <div className="bg-well">
      <PictureFrame snapshot={snapshot} maxHeight={maxHeight}>
        {address && <img src={address} alt={alt} draggable={false} className="size-full" />}
        {isReady && picture.image && <PictureData data={picture.image} alt={alt} />}
        <DrawingOverlay pen={pen} />
      </PictureFrame>
    </div>
  );
  // The brackets in the dialog's height matter: PictureFrame multiplies the string by the aspect
  // ratio inside calc, and without them only the 170px would be multiplied. At 16:9, 176px allows
  // a width of about 313px.
  return (
    <div className="grid gap-1.5">
      {surface('176px')}
      <div className="flex items-center justify-between">
        <PenBar pen={pen} />
        <IconButton size="small" icon={ArrowsOutIcon} label="Draw on it large" onClick={() => setIsLarge(true)} />
      </div>
      <Dialog title="Draw on the picture" open={isLarge} onClose={() => setIsLarge(false)} className="w-300!">
        <PenBar pen={pen} hasTools className="mb-2" />
        {surface('(100vh - 170px)')}
      </Dialog>
    </div>
  );
}
