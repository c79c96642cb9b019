/** An event as listeners get it; `preventDefault` is read back by whoever fired it. */
export const makeEvent = <Details extends object>(details?: Details) => ({
  ...(details as Details),
  defaultPrevented: false,
  preventDefault() {
    this.defaultPrevented = true;
  },
});
