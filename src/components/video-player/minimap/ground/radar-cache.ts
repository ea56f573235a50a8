const unusedLimit = 2;
const canvasLimit = 6;

type Entry = { bitmap?: ImageBitmap; loaded: Promise<ImageBitmap | undefined>; evicted: boolean };

/** Both in the order of their last use. */
const entries = new Map<string, Entry>();
const canvases = new Map<string, HTMLCanvasElement>();
const users = new Map<string, number>();

function touch<Value>(cache: Map<string, Value>, key: string, value: Value) {
  cache.delete(key);
  cache.set(key, value);
}

/** A radar picture, decoded. Nothing when it can't be had; the next request tries again. */
export function radarBitmap(address: string): Promise<ImageBitmap | undefined> {
  const known = entries.get(address);
  if (known) {
    touch(entries, address, known);
    return known.loaded;
  }
  const entry: Entry = { evicted: false, loaded: Promise.resolve(undefined) };
  entry.loaded = load(address, entry);
  entries.set(address, entry);
  prune();
  return entry.loaded;
}

async function load(address: string, entry: Entry): Promise<ImageBitmap | undefined> {
  try {
    const response = await fetch(address);
    if (!response.ok) throw new Error(`radar fetch ${response.status}`);
    const bitmap = await createImageBitmap(await response.blob());
    if (entry.evicted) {
      bitmap.close();
      return undefined;
    }
    entry.bitmap = bitmap;
    return bitmap;
  } catch {
    if (entries.get(address) === entry) entries.delete(address);
    return undefined;
  }
}

/** For a frame being painted: no waiting, and no claim on the cache. */
export const loadedRadarBitmap = (address: string) => entries.get(address)?.bitmap;

/** Keeps a picture decoded until the answered function is called. */
export function retainRadarBitmap(address: string): () => void {
  users.set(address, (users.get(address) ?? 0) + 1);
  let released = false;
  return () => {
    if (released) return;
    released = true;
    const left = users.get(address)! - 1;
    if (left) users.set(address, left);
    else users.delete(address);
    prune();
  };
}

function prune() {
  const unused = [...entries].filter(([address]) => !users.has(address));
  for (const [address, entry] of unused.slice(0, -unusedLimit)) {
    entries.delete(address);
    entry.evicted = true;
    entry.bitmap?.close();
  }
}

/** A canvas made once for its key; the few used last are kept. */
export function cachedCanvas(key: string, create: () => HTMLCanvasElement | undefined): HTMLCanvasElement | undefined {
  const canvas = canvases.get(key) ?? create();
  if (!canvas) return undefined;
  if (!canvases.has(key)) {
    canvas.addEventListener('contextlost', () => {
      if (canvases.get(key) === canvas) canvases.delete(key);
    });
  }
  touch(canvases, key, canvas);
  for (const oldest of canvases.keys()) {
    if (canvases.size <= canvasLimit) break;
    canvases.delete(oldest);
  }
  return canvas;
}
