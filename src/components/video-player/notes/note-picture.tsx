/*
 * Shows the picture of a note with its drawing on top, small in the card and large in a dialog.
 * Both sizes are built by the same function and differ in address, stroke width and height.
 * `PictureData` serves pictures that exist only as bytes in memory.
 */
import { useCallback, useState } from 'react';
import { mediaAddressOf } from '../../../shared/media-paths.ts';
import { mediaUrl } from '../../app/rpc/media-url.ts';
import { Dialog } from '../../kit/dialog.tsx';
import { Press } from '../../kit/press.tsx';
import { StrokesPicture } from '../pen/strokes-picture.tsx';
import { PictureFrame } from './picture-frame.tsx';
import type { NoteRow } from './note-rows.ts';

/**
 * Stays undefined for a missing path, so that `??` can go on to the next choice.
 */
const addressOf = (path: string | undefined) => path && mediaUrl(mediaAddressOf(path));

/** The whole picture of a note; before it is stored, its thumbnail. */
export const pictureAddress = ({ snapshotImagePath, preview }: NoteRow) => addressOf(snapshotImagePath) ?? preview;

type PictureDataProps = { data: Uint8Array<ArrayBuffer>; alt: string };

/** A picture that isn't a file yet. */
export function PictureData({ data, alt }: PictureDataProps) {
  // React calls this when the image is attached and the returned function when it is detached,
  // which frees the object address. Without `useCallback` each render would bring a new ref
  // function, and with it a new address and another load; now only new data does.
  const show = useCallback(
    (image: HTMLImageElement) => {
      const address = URL.createObjectURL(new Blob([data], { type: 'image/webp' }));
      image.src = address;
      return () => URL.revokeObjectURL(address);
    },
    [data],
  );
  return <img ref={show} alt={alt} draggable={false} className="size-full" />;
}

type NotePictureProps = { note: NoteRow; title: string };

/** What the moment looked like, with the drawing over it. A click shows it large. */
export function NotePicture({ note, title }: NotePictureProps) {
  const [isLarge, setIsLarge] = useState(false);
  const { snapshot, drawing, preview, snapshotThumbPath } = note;
  // The small picture prefers the preview, then the stored thumbnail, and takes the whole picture
  // only as a last resort. The large one goes the other way round and uses the preview only while
  // there is no stored file.
  const small = preview ?? addressOf(snapshotThumbPath) ?? pictureAddress(note);
  // The frame needs the snapshot. A drawing alone is still worth showing, and then stands in the
  // frame without an image.
  if (!snapshot || (!small && !drawing?.length)) return null;
  const picture = (address: string | undefined, widthPx: number, maxHeight: string) => (
    <PictureFrame snapshot={snapshot} maxHeight={maxHeight}>
      {address && <img src={address} alt="" draggable={false} className="size-full" />}
      <StrokesPicture strokes={drawing} widthPx={widthPx} />
    </PictureFrame>
  );
  return (
    <>
      <Press aria-label="Show the picture large" onClick={() => setIsLarge(true)} className="mt-2 block w-full bg-well">
        {picture(small, 1.5, '180px')}
      </Press>
      {isLarge && (
        <Dialog title={title} open onClose={() => setIsLarge(false)} className="w-300!">
          {picture(pictureAddress(note), 3, '(100vh - 130px)')}
        </Dialog>
      )}
    </>
  );
}
