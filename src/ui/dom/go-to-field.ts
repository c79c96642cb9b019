/** Opens what an element is folded into. */
export function unfold(element: Element | null | undefined): void {
  for (let parent = element?.closest('details'); parent; parent = parent.parentElement?.closest('details'))
    parent.open = true;
}

/** A closed fold would keep the focus out. */
export function goToField(field: HTMLElement | null | undefined): void {
  unfold(field);
  field?.focus();
}
