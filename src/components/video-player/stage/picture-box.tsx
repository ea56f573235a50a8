import { type ReactNode, useLayoutEffect, useRef } from 'react';
import { VideoHost } from '../playback/video-host.tsx';
import type { Playing, VideoHolder } from '../playback/video-holder.ts';
import { followPictureAspect } from './picture-aspect.ts';

/** Where a picture lies in the stage, as large as its shape allows. */
const PictureArea = ({ children }: { children: ReactNode }) => (
  <div className="absolute inset-x-5 top-10 bottom-3 grid [container-type:size]">{children}</div>
);

const boxClass = 'relative place-self-center aspect-(--picture-aspect) w-[min(100cqw,100cqh*var(--picture-aspect))]';

type PictureBoxProps = Playing & {
  holder: VideoHolder;
  /** Shows 4:3 recordings as wide as players on a stretched screen see them. */
  stretchNarrow?: boolean;
  /** Lies over the picture. */
  children?: ReactNode;
  /** Lies over the picture and the room that its shape leaves free. */
  around?: ReactNode;
};

/** The picture of the recording. */
export function PictureBox({ holder, path, identity, stretchNarrow = false, children, around }: PictureBoxProps) {
  const box = useRef<HTMLDivElement>(null);
  useLayoutEffect(() => followPictureAspect(box.current!, stretchNarrow), [stretchNarrow]);
  return (
    <PictureArea>
      <div ref={box} data-picture-box className={boxClass}>
        <VideoHost holder={holder} path={path} identity={identity} />
        {children}
      </div>
      {around}
    </PictureArea>
  );
}
