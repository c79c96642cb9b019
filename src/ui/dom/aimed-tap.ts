/**
 * A tap reaches what was under the finger when it touched the screen. The browser sends the click to what lies there a
 * moment later, when a field has lost the focus, a colleague's change has come or the keyboard is leaving.
 */
const CONTROL = 'button, a, input, select, textarea, label, summary, [role="button"], [role="option"]';

const placeOf = (element: Element) => {
  const { left, top } = element.getBoundingClientRect();
  return `${Math.round(left)} ${Math.round(top)}`;
};

export function keepTapsAimed(doc: Document): void {
  let aimed: { element: HTMLElement; place: string } | undefined;

  const aim = ({ pointerType, isPrimary, target }: PointerEvent) => {
    const element = (target as Element).closest<HTMLElement>(CONTROL) ?? (target as HTMLElement);
    aimed = pointerType === 'touch' && isPrimary ? { element, place: placeOf(element) } : undefined;
  };
  const redirect = (click: MouseEvent) => {
    // Neither a key's click nor one of the program's own.
    if (!aimed || !click.isTrusted || !click.detail) return;
    const { element, place } = aimed;
    // A label's click is followed by its field's.
    aimed = undefined;
    if (element.contains(click.target as Node) || !element.isConnected || placeOf(element) === place) return;
    click.preventDefault();
    click.stopImmediatePropagation();
    element.focus({ preventScroll: true });
    element.click();
  };
  const forget = () => {
    aimed = undefined;
  };
  doc.addEventListener('pointerdown', aim, true);
  doc.addEventListener('pointercancel', forget, true);
  doc.addEventListener('click', redirect, true);
}
