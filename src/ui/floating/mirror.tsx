import type { TargetedWheelEvent } from 'preact';

interface MirrorProps {
  class: string;
  html: string | undefined;
  onClick?: (event: MouseEvent) => void;
  onChange?: (event: Event) => void;
  onWheel?: (event: TargetedWheelEvent<HTMLElement>) => void;
}

/**
 * What a panel has drawn, shown again in its pop-out. The calendar's page has made and escaped the markup. Code
 * that got into it all the same is held by the page's policy, and a link by the host.
 */
export const Mirror = ({ html = '', ...rest }: MirrorProps) => (
  <div {...rest} dangerouslySetInnerHTML={{ __html: html }} />
);
