/**
 * Heavy libraries stay out of the page's script. The build copies the files of libraries.json into `assets/`.
 * A library is a record of files: a worker, WebAssembly, a font, language data. The one called `script`
 * defines a global that has the library's name.
 */
import libraries from './libraries.json';

type Libraries = typeof libraries;
type LibraryName = keyof Libraries;
type ScriptLibrary = { [N in LibraryName]: Libraries[N] extends { script: object } ? N : never }[LibraryName];

/** The absolute address of one of a library's files, for a worker, a style sheet or `readLibraryFile`. */
export function libraryUrl<N extends LibraryName>(name: N, file: keyof Libraries[N]): string {
  const { file: fileName } = libraries[name][file] as { file: string };
  return new URL(`../assets/${fileName}`, document.baseURI).href;
}

function readFile(address: string): Promise<ArrayBuffer | undefined> {
  // Not `fetch`, which refuses the file: addresses of the desktop page in some browsers.
  const request = new XMLHttpRequest();
  request.open('GET', address);
  request.responseType = 'arraybuffer';
  return new Promise((resolve) => {
    request.addEventListener('loadend', () => {
      const content = request.response as ArrayBuffer | null;
      // A file: address has no status.
      const isFound = request.status === 200 || request.status === 0;
      resolve(isFound && content?.byteLength ? content : undefined);
    });
    request.send();
  });
}

/** A web host may have unpacked the file on its way. */
function isPacked(content: ArrayBuffer): boolean {
  const [first, second] = new Uint8Array(content);
  return first === 0x1f && second === 0x8b;
}

/** The bytes of one of a library's files, unpacked; undefined when it is missing, which the caller must say. */
export async function readLibraryFile<N extends LibraryName>(
  name: N,
  file: keyof Libraries[N],
): Promise<ArrayBuffer | undefined> {
  const content = await readFile(libraryUrl(name, file));
  if (!content || !isPacked(content)) return content;
  const unpacked = new Blob([content]).stream().pipeThrough(new DecompressionStream('gzip'));
  return new Response(unpacked).arrayBuffer();
}

const loads = new Map<ScriptLibrary, Promise<unknown>>();
const globalOf = (name: ScriptLibrary) => (window as unknown as Record<string, unknown>)[name];

function addScript(name: ScriptLibrary): Promise<unknown> {
  const script = document.createElement('script');
  script.id = 'id' in libraries[name].script ? libraries[name].script.id : `library-${name}`;
  script.src = libraryUrl(name, 'script');
  return new Promise((resolve) => {
    const settle = () => {
      // A failure is forgotten, so that the next use tries again.
      if (!globalOf(name)) script.remove();
      loads.delete(name);
      resolve(globalOf(name));
    };
    script.addEventListener('load', settle);
    script.addEventListener('error', settle);
    document.head.append(script);
  });
}

/** The library, loaded at its first use; undefined when its file is missing, which the caller must say. */
export async function loadLibrary<T>(name: ScriptLibrary): Promise<T | undefined> {
  if (!globalOf(name) && !loads.has(name)) loads.set(name, addScript(name));
  return (globalOf(name) ?? (await loads.get(name))) as T | undefined;
}
