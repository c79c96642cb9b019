export interface Emitter<T> {
  /** Adds a listener and returns the function that removes it. */
  on(listener: (value: T) => void): () => void;
  emit(value: T): void;
}

/** A typed event. A listener that throws is logged and stops neither the sender nor the other listeners. */
export function emitter<T = void>(): Emitter<T> {
  const listeners = new Set<(value: T) => unknown>();
  const report = (error: unknown) => console.error('[listener]', error);
  return {
    on(listener) {
      listeners.add(listener);
      return () => void listeners.delete(listener);
    },
    emit(value) {
      for (const listener of [...listeners]) {
        try {
          const result = listener(value);
          if (result instanceof Promise) result.catch(report);
        } catch (error) {
          report(error);
        }
      }
    },
  };
}
