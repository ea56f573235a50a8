import { client } from '../../app/rpc/procedures.ts';
import { notices } from '../../notices/notices.ts';

const key = 'board-picture';

/** Keeps what the board shows now as a picture beside the clips. */
export async function savePicture(canvas: HTMLCanvasElement, videoPath: string) {
  const failed = (rawError: string) =>
    notices.error("Couldn't save the picture", { key, detail: 'Try again.', rawError });
  try {
    const png = await new Promise<Blob | null>((resolve) => canvas.toBlob(resolve, 'image/png'));
    const data = new Uint8Array((await png?.arrayBuffer()) ?? []);
    const saved = await client.maps.saveBoardPicture.mutate({ videoPath, data });
    if (!saved.success) failed(saved.error);
    else {
      const action = { type: 'reveal', label: 'Show in folder', path: saved.imagePath } as const;
      notices.success('Saved the picture', { key, action });
    }
  } catch (error) {
    failed(String(error));
  }
}
