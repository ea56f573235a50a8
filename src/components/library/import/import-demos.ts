/*
 * Holds the one runner that dropped and picked files share, so their imports queue behind each
 * other.
 */
import { windowBridge } from '../../app/rpc/connection.ts';
import { client } from '../../app/rpc/procedures.ts';
import { notices } from '../../notices/notices.ts';
import { ImportRunner } from './import-runner.ts';

const runner = new ImportRunner({
  notices,
  importFiles: (paths) => client.demo.importDemoFiles.mutate({ paths }),
});

/**
 * Takes `a.dem`, `A.DEM.GZ` and `a.dem.zst`, but not a bare `a.gz`.
 */
export const isDemoFile = ({ name }: File) => /\.dem(\.gz|\.zst)?$/i.test(name);

/** Demos, archives of demos and match packages. */
export const canImport = (file: File) => isDemoFile(file) || /\.(zip|tolvanex)$/i.test(file.name);

/**
 * Paths are passed on as promises; the runner awaits them.
 */
export const importFiles = (files: readonly File[]) =>
  runner.import(files.map((file) => windowBridge.getPathForFile(file)));
