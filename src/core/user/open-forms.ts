/** The forms in front of the user, the bill-of-quantities studio too. A locked screen is none: nobody works there. */
export const openForms = (): HTMLElement[] =>
  [
    ...(globalThis.document?.querySelectorAll<HTMLElement>('[role="dialog"][aria-modal="true"]') ?? []),
  ].filter((form) => form.getClientRects().length);
