/**
 * Puts all modules of the page into one script, in which each stays a function of its own. Until a function is called,
 * the browser only skims its text. In one large function around all modules it would parse each arrow function in full,
 * which takes three times as long.
 */
import path from 'node:path';
import { minify } from 'vite';

/** No module uses these names for something else: they are taken in CommonJS. */
const LOADER = `
  const loaded = [];
  function require(id) {
    if (!loaded[id]) modules[id]((loaded[id] = {}));
    return loaded[id];
  }`;

/** What a JSON file holds is parsed when it is first used, and not with the page. */
const withoutParsing = (code) =>
  Array.from(code.matchAll(/^const ([\w$]+) = (require\("[^"]+\.json-[^"]+"\));$/gm)).reduce(
    (left, [line, name, required]) => left.replace(line, '').replaceAll(`${name}.`, () => `${required}.`),
    code,
  );

/** For a build that keeps each module in a CommonJS file. */
export const oneScript = (entry, fileName) => ({
  name: 'one-script',
  // The style sheets are collected from the modules' files.
  enforce: 'post',
  async generateBundle(_, bundle) {
    const files = Object.values(bundle).filter(({ type }) => type === 'chunk');
    const ids = new Map(files.map((file, id) => [file.fileName, id]));
    const functions = files.map((file) => {
      delete bundle[file.fileName];
      const folder = path.posix.dirname(file.fileName);
      const code = withoutParsing(file.code).replace(/\brequire\("(\.[^"]+)"\)/g, (_, required) => {
        const id = ids.get(path.posix.join(folder, required));
        if (id === undefined) throw new Error(`${file.fileName} requires ${required}, which isn't there`);
        return `require(${id})`;
      });
      return `function (exports) {${code}\n}`;
    });
    const first = files.findIndex(({ facadeModuleId }) => facadeModuleId === entry);
    const source = `(() => {'use strict';const modules = [${functions.join(',')}];${LOADER}\nrequire(${first});})();`;
    const { code, errors } = await minify(fileName, source, {
      module: false,
      compress: { target: 'chrome120' },
    });
    if (errors.length) throw new Error(errors[0].message);
    this.emitFile({ type: 'asset', fileName, source: code });
  },
});
