/**
 * Named commands: what a feature can do, callable in the same way from a button, an import, the assistant, a
 * pop-out or the console. Other features wrap a command; the last wrapper added runs outermost.
 */
// biome-ignore lint/suspicious/noExplicitAny: the constraint for "any function" has no other spelling
export type AnyFunction = (...args: any[]) => any;

export type Command<F extends AnyFunction> = F & {
  wrap(step: string, wrapper: (inner: F, ...args: Parameters<F>) => ReturnType<F>): void;
};

/** The commands that features below their owner call. */
// biome-ignore lint/suspicious/noEmptyInterface: filled in `named-commands.ts`, which may name every feature
export interface NamedCommands {}

const globalScope = globalThis as Record<string, unknown>;
const declared = new Set<string>();

export function command<F extends AnyFunction>(name: string, base: F): Command<F> {
  if (declared.has(name)) throw new Error(`The command "${name}" is declared twice`);
  declared.add(name);
  const steps = new Set<string>();
  let outermost: AnyFunction = base;
  const run = ((...args: Parameters<F>) => outermost(...args)) as Command<F>;
  run.wrap = (step, wrapper) => {
    if (steps.has(step)) return;
    steps.add(step);
    const inner = outermost as F;
    outermost = (...args: Parameters<F>) => wrapper(inner, ...args);
  };
  globalScope[name] = run;
  return run;
}

/** Calls the command of a feature that mustn't be imported here, because it stands above this one. */
export const callCommand = <N extends keyof NamedCommands>(
  name: N,
  ...args: Parameters<NamedCommands[N]>
): ReturnType<NamedCommands[N]> => (globalScope[name] as AnyFunction)(...args);
