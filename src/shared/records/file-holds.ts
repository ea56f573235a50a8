/**
 * The library files that the window must let go of, because the main process is replacing or
 * deleting them. Sent whole at every change: a path that is gone may be opened again.
 */
export type FileHolds = { videoPaths: string[] };
