import { options } from 'preact';

/** Draws what the change asks for before it returns, for callers that read the page right afterwards. */
export function drawNow(change: () => void): void {
  const usual = options.debounceRendering;
  let draw = () => {};
  options.debounceRendering = (drawQueued) => {
    draw = drawQueued;
  };
  try {
    change();
  } finally {
    options.debounceRendering = usual;
  }
  draw();
}
