import { globSync } from 'node:fs';
import { basename, dirname, join } from 'node:path';
import tailwindcss from '@tailwindcss/vite';
import react from '@vitejs/plugin-react';
import { defineConfig, type EnvironmentOptions } from 'vite';

const root = import.meta.dirname;
const out = (folder: string) => join(root, 'dist', folder);
const found = (pattern: string) => globSync(pattern, { cwd: root }).map((file) => join(root, file));

type NodeBuild = { input: Record<string, string>; folder: string; format?: 'es' | 'cjs'; bundled?: boolean };

/** Made of so many files that every start would feel it. */
const manyFiles = ['zod', '@trpc/server'];

/** Code for Node. Other packages stay in node_modules unless the result has to be a single file. */
const forNode = ({ input, folder, format = 'es', bundled = false }: NodeBuild): EnvironmentOptions => {
  const name = `[name].${format === 'es' ? 'js' : 'cjs'}`;
  return {
    consumer: 'server',
    resolve: { external: bundled ? [] : true, noExternal: bundled || manyFiles, builtins: ['electron', /^node:/] },
    build: {
      ssr: true,
      outDir: out(folder),
      emptyOutDir: !bundled,
      sourcemap: true,
      minify: false,
      rolldownOptions: {
        input,
        output: { format, entryFileNames: name, chunkFileNames: name, codeSplitting: bundled ? false : undefined },
      },
    },
  };
};

/** The shells' entries, and each worker under its file's name: `demo-parse-worker` and so on. */
const nodeEntries = Object.fromEntries(
  [...found('src/node/entry/*.ts'), ...found('src/node/services/**/*-worker.ts')].map((file) => [
    basename(file, '.ts'),
    file,
  ]),
);

/** Child programs, each a single script that any Node can start. */
const programs = Object.fromEntries(
  found('native/*/main.ts').map((file) => {
    const name = basename(dirname(file));
    return [name.replaceAll('-', '_'), forNode({ input: { [name]: file }, folder: 'native', bundled: true })];
  }),
);

/** What the window needs for its first picture comes in one file: each further one costs a trip. */
const firstPicture = { name: 'window', tags: ['$initial' as const] };
/** And what several pages have in common, which would else lie about in dozens. */
const common = { name: 'common', minShareCount: 2 };

export default defineConfig({
  root: join(root, 'src/components/app'),
  plugins: [react(), tailwindcss()],
  builder: {},
  logLevel: 'warn',
  environments: {
    client: {
      build: {
        outDir: out('window'),
        emptyOutDir: true,
        sourcemap: true,
        chunkSizeWarningLimit: 2000,
        rolldownOptions: { output: { codeSplitting: { groups: [firstPicture, common] } } },
      },
    },
    main: forNode({ input: nodeEntries, folder: 'node' }),
    preload: forNode({ input: { preload: join(root, 'src/node/shell/preload.ts') }, folder: 'preload', format: 'cjs' }),
    ...programs,
  },
});
