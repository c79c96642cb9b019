/**
 * Heavy libraries stay out of the page's script. The build copies each entry of libraries.json into
 * `assets/`; its key is the global that the library defines.
 */
import libraries from './libraries.json';

type LibraryName = keyof typeof libraries;

const loads = new Map<LibraryName, Promise<unknown>>();
const globalOf = (name: LibraryName) => (window as unknown as Record<string, unknown>)[name];

function addScript(name: LibraryName): Promise<unknown> {
  const script = document.createElement('script');
  script.id = libraries[name].scriptId;
  script.src = `../assets/${libraries[name].file}`;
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
export async function loadLibrary<T>(name: LibraryName): Promise<T | undefined> {
  if (!globalOf(name) && !loads.has(name)) loads.set(name, addScript(name));
  return (globalOf(name) ?? (await loads.get(name))) as T | undefined;
}
