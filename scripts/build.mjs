/**
 * Builds the program into one folder that runs as it is. The update replaces these files one by one, so
 * their names are fixed. The firm's data may lie in that folder too: nothing else in it is touched.
 *
 *   node scripts/build.mjs [--out=build] [--settings=settings.ts] [--page=src/app.tsx]
 */
import { createHash } from 'node:crypto';
import fs from 'node:fs';
import path from 'node:path';
import { parseArgs } from 'node:util';
import zlib from 'node:zlib';
import * as esbuild from 'esbuild';
import { build as buildPage } from 'vite';
import { oneScript } from './one-script.mjs';

const root = path.resolve(import.meta.dirname, '..');
const { values } = parseArgs({
  options: {
    out: { type: 'string', default: 'build' },
    settings: { type: 'string' },
    page: { type: 'string', default: 'src/app.tsx' },
  },
  strict: false,
});
const out = path.resolve(values.out);
/** A deployment may keep its settings outside the sources. */
const settings = path.resolve(values.settings ?? path.join(root, 'settings.ts'));
const readJson = (file) => JSON.parse(fs.readFileSync(path.join(root, file), 'utf8'));
const manifest = readJson('package.json');

/** `import text from './page.tsx?inline'`: the script or the style of a window's own page, as one text; a picture as a data URL. */
const inlineText = {
  name: 'inline-text',
  setup({ onResolve, onLoad }) {
    onResolve({ filter: /\?inline$/ }, ({ path: file, resolveDir }) => ({
      path: path.join(resolveDir, file.replace('?inline', '')),
      namespace: 'inline-text',
    }));
    onLoad({ filter: /./, namespace: 'inline-text' }, async ({ path: file }) => {
      if (/\.(?:png|ico)$/.test(file)) return { contents: fs.readFileSync(file), loader: 'dataurl' };
      const { outputFiles } = await esbuild.build({
        absWorkingDir: root,
        entryPoints: [file],
        bundle: true,
        write: false,
        minify: true,
        charset: 'utf8',
        target: 'chrome120',
        // The window's own style sheet is a text too. It holds what the scripts' parts look like.
        loader: file.endsWith('.css') ? {} : { '.css': 'empty' },
      });
      return { contents: outputFiles[0].text, loader: 'text' };
    });
  },
};

const host = esbuild.build({
  absWorkingDir: root,
  plugins: [inlineText],
  entryPoints: { main: 'main/main.ts', bridge: 'main/bridge.ts' },
  outdir: out,
  bundle: true,
  platform: 'node',
  target: 'node20',
  format: 'cjs',
  charset: 'utf8',
  external: ['electron'],
  alias: { '#settings': settings },
  logLevel: 'warning',
});

/** Two scripts of their own, which an update of the page leaves as they are. */
const studio = esbuild
  .build({
    absWorkingDir: root,
    plugins: [inlineText],
    // Installed programs and the page ask for these names.
    entryPoints: [
      { in: 'src/boq/seed/index.ts', out: 'src/zodaz-seed-db' },
      { in: 'src/boq/index.ts', out: 'src/zodaz-boq-studio' },
    ],
    outdir: out,
    bundle: true,
    minify: true,
    format: 'iife',
    target: 'chrome120',
    charset: 'utf8',
    alias: { '#settings': settings },
    logLevel: 'warning',
    metafile: true,
  })
  .then(({ metafile }) => {
    // A second copy of these would take the place of the page's own state and commands.
    const stateful = ['src/core/state.ts', 'src/core/command.ts'].filter((file) => file in metafile.inputs);
    if (stateful.length) throw new Error(`The studio must not bundle ${stateful.join(' and ')}`);
  });

/** `@media (--phone)` asks what `isPhoneLayout` asks. */
const phone = readJson('src/ui/phone-layout.json').media;

/** Puts each style sheet into its cascade layer, so that a feature's rule always beats the kit's. */
const cssLayers = {
  name: 'css-layers',
  enforce: 'pre',
  transform(css, file) {
    if (!file.endsWith('.css')) return undefined;
    const [first, ...rest] = path.relative(path.join(root, 'src'), file).split(path.sep);
    const layer = rest.length === 0 ? 'base' : first === 'ui' ? 'ui' : 'feature';
    return {
      code: `@layer base, ui, feature;\n@layer ${layer} {\n${css.replaceAll('(--phone)', phone)}\n}`,
      map: null,
    };
  },
};

/** All lies in one script: what is imported later is only run later, and there is nothing to fetch ahead. */
const noPreload = {
  name: 'no-preload',
  enforce: 'pre',
  load: (id) =>
    id === '\0vite/preload-helper.js' ? 'export const __vitePreload = (load) => load();' : undefined,
};

const entry = path.resolve(root, values.page);
const page = buildPage({
  plugins: [cssLayers, noPreload, oneScript(entry, 'app.js')],
  configFile: false,
  root,
  logLevel: 'warn',
  publicDir: false,
  oxc: { jsx: { runtime: 'automatic', importSource: 'preact' } },
  resolve: { alias: { '#settings': settings } },
  worker: { rollupOptions: { output: { minify: true } } },
  build: {
    outDir: path.join(out, 'src'),
    emptyOutDir: false,
    target: 'chrome120',
    cssCodeSplit: false,
    cssMinify: true,
    // One script by design: the update replaces a fixed set of files. It is minified as a whole.
    minify: false,
    assetsInlineLimit: 200_000,
    rollupOptions: {
      input: entry,
      output: {
        format: 'cjs',
        preserveModules: true,
        exports: 'named',
        generatedCode: { symbols: false },
        assetFileNames: 'styles[extname]',
      },
    },
  },
});

/** Inside `index.html`, and named by its hash in the content policy. */
const firstScript = esbuild.build({
  absWorkingDir: root,
  entryPoints: ['src/core/store/ahead.ts'],
  bundle: true,
  write: false,
  minify: true,
  format: 'iife',
  target: 'chrome120',
  charset: 'utf8',
});

await Promise.all([host, page, studio]);
const first = (await firstScript).outputFiles[0].text.trim();
const libraries = readJson('src/ui/libraries.json');
const html = fs
  .readFileSync(path.join(root, 'src/index.html'), 'utf8')
  .replace("'sha256-{first script}'", `'sha256-${createHash('sha256').update(first).digest('base64')}'`)
  .replace('{first script}', () => first)
  .replace(/library:(\w+)\/(\w+)/g, (_, name, file) => `../assets/${libraries[name][file].file}`);
fs.writeFileSync(path.join(out, 'src/index.html'), html);
// What a browser needs to install the page as an app.
fs.cpSync(path.join(root, 'src/web'), path.join(out, 'src'), { recursive: true });
fs.mkdirSync(path.join(out, 'assets'), { recursive: true });
if (fs.existsSync(path.join(root, 'assets'))) {
  fs.cpSync(path.join(root, 'assets'), path.join(out, 'assets'), { recursive: true });
}
for (const { package: name, source, file } of Object.values(libraries).flatMap(Object.values)) {
  const folder = path.join('node_modules', name);
  const installed = readJson(path.join(folder, 'package.json')).version;
  // The version in the name keeps a browser from using its cached copy of an older one.
  if (!file.includes(installed)) throw new Error(`${file} is not version ${installed}`);
  const [from, to] = [path.join(root, folder, source), path.join(out, 'assets', file)];
  if (!file.endsWith('.gz') || source.endsWith('.gz')) fs.copyFileSync(from, to);
  else if (!fs.existsSync(to)) {
    // Packing takes a second, so a packed file stays. Under its name there is only ever a whole one.
    fs.writeFileSync(`${to}.part`, zlib.gzipSync(fs.readFileSync(from)));
    fs.renameSync(`${to}.part`, to);
  }
}
const manual = '누브라AI비서_사용설명서.html';
if (fs.existsSync(path.join(root, 'docs', manual))) {
  const book = fs.readFileSync(path.join(root, 'docs', manual), 'utf8');
  fs.writeFileSync(path.join(out, manual), book.replaceAll('"../assets/', '"assets/'));
}
const { name, productName, version, description } = manifest;
fs.writeFileSync(
  path.join(out, 'package.json'),
  `${JSON.stringify({ name, productName, version, description, main: 'main.js' }, null, 2)}\n`,
);
