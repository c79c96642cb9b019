/** Which part of the source may import which. */
import fs from 'node:fs';
import path from 'node:path';

const root = path.resolve(import.meta.dirname, '..');

/** What lies under the features, and what each of these may import besides itself. */
const UNDER = new Map([
  ['core', []],
  ['korean', ['core']],
  ['books', ['core', 'korean']],
  ['ui', ['core', 'korean']],
  ['shell', ['core', 'korean', 'ui']],
]);
/** The features from the lowest to the highest. Each may import those before it. */
const FEATURES = [
  // What others use: pictures, members, the firm's own data, output, mail, suggestions.
  ...['images', 'people', 'profile', 'manual', 'backups', 'output', 'mail', 'smartinput', 'papers'],
  // The daily work.
  ...['calendar', 'giro', 'quotes', 'ledger', 'reports', 'clients', 'statements', 'reminders', 'taxmail'],
  ...['workspaces', 'widgets', 'update'],
  // What is added on top of it.
  ...['ai-engine', 'ocr', 'ai-secretary', 'quote-intel', 'messaging', 'notices', 'signtools', 'community'],
];
/** Scripts of their own: they bundle what they use, so nothing in it may hold state. */
const STANDALONE = new Map([['boq', ['ui', 'core/values', 'core/device/local-storage']]]);

const IMPORT = /(?:\bfrom|\bimport)\s*\(?\s*['"](\.[^'"?]*)/g;

/** The refusal of an import from one file below `src` by another, both as paths below `src`; or nothing. */
export function refusalOf(from, to) {
  const [importer, imported] = [from, to].map((file) => file.split('/')[0]);
  if (!from.includes('/') || importer === imported) return undefined;
  const allowed = STANDALONE.get(importer);
  if (allowed) {
    return allowed.some((place) => `${to}/`.startsWith(`${place}/`))
      ? undefined
      : `${importer} is a script of its own and may import only ${allowed.join(' and ') || 'itself'}`;
  }
  if (STANDALONE.has(imported)) return `${imported} is a script of its own`;
  const may = UNDER.get(importer);
  if (may) {
    return may.includes(imported)
      ? undefined
      : `${importer} may import only ${may.join(' and ') || 'itself'}. Use an event, a region or a slot`;
  }
  if (!FEATURES.includes(importer)) return `${importer} has no place in the order of features. Give it one`;
  if (FEATURES.indexOf(imported) > FEATURES.indexOf(importer)) {
    return `${imported} stands above ${importer}. Use callCommand, a region or a wrapper`;
  }
  if (/^[^/]+(\/index)?$/.test(to.replace(/\.tsx?$/, '')) && !UNDER.has(imported)) {
    return `a feature's index.ts is for app.tsx alone. Import the file that has it`;
  }
  return undefined;
}

function* sourceFiles(folder) {
  for (const entry of fs.readdirSync(folder, { withFileTypes: true })) {
    const file = path.join(folder, entry.name);
    if (entry.isDirectory()) yield* sourceFiles(file);
    else if (/(?<!\.test)\.tsx?$/.test(entry.name)) yield file;
  }
}

/** The relative imports of a file, as paths without an ending or with one. */
export const importsOf = (file) =>
  [...fs.readFileSync(file, 'utf8').matchAll(IMPORT)].map(([, name]) =>
    path.resolve(path.dirname(file), name),
  );

const src = path.join(root, 'src');
const relative = (file) => path.relative(src, file).split(path.sep).join('/');

/** Whether a screen reads the list of all events, which makes each redraw cost what the workspace holds. */
export const readsAllEvents = (text) =>
  /\bstate\.events\b|\{[^{}]*\bevents\b[^{}]*\}\s*=\s*state\b|\browsOf\('cal_events'\)/.test(text);

/** Every import against the layers, and every screen that reads all events, one line each. */
export const findFaults = () => [...findLayerFaults(), ...findSlowScreens()];

const findSlowScreens = () =>
  [...sourceFiles(src)]
    .filter((file) => file.endsWith('.tsx') && readsAllEvents(fs.readFileSync(file, 'utf8')))
    .map((file) => `src/${relative(file)} reads all events. Use a view: eventsWhere or eventsBy.`);

function findLayerFaults() {
  return [...sourceFiles(src)].flatMap((file) =>
    importsOf(file).flatMap((imported) => {
      const target = relative(imported);
      const refusal = target.startsWith('..') ? undefined : refusalOf(relative(file), target);
      return refusal ? [`src/${relative(file)} imports ${target}: ${refusal}.`] : [];
    }),
  );
}
