/*
 * Draws the small pieces that the cards and the issuer banners share. Colours, names and portal
 * labels come from GIRO_CATEGORY_META, while copying and opening a portal are left to the centre
 * module.
 */
import type { ComponentChildren } from 'preact';
import { GIRO_CATEGORY_META, type GiroCategory } from '../../books/documents/giro-categories';
import { Badge, type ButtonProps, quietEmoji, SmallButton } from '../../ui';
import { copyGiroFieldText, openGiroPaymentPortal } from '../centre';

export function CategoryBadge({ of, children }: { of: GiroCategory; children?: ComponentChildren }) {
  const { badgeColor, badgeBg, badgeBorder, label } = GIRO_CATEGORY_META[of];
  return (
    <Badge
      class="gbm-category"
      style={{ '--hue': badgeColor, background: badgeBg, borderColor: badgeBorder }}
    >
      {children ?? label}
    </Badge>
  );
}

/**
 * onClick comes after the spread, so a caller can set the variant or title but can't replace the
 * portal call.
 */
export const PortalButton = ({ of, children, ...button }: ButtonProps & { of: GiroCategory }) => (
  <SmallButton {...button} onClick={() => openGiroPaymentPortal(of)}>
    {children ?? `🌐 ${GIRO_CATEGORY_META[of].portalLabel} ↗`}
  </SmallButton>
);

interface CopyableProps {
  caption: string;
  text: string;
  /** What the toast calls it. */
  label: string;
  /**
   * Changes only the button's wording; what is copied is always `text`.
   */
  button?: string;
}

export const Copyable = ({ caption, text, label, button = '📋 복사' }: CopyableProps) => (
  <span class="gbm-copyable">
    <span>
      {quietEmoji(caption)}: <b>{text}</b>
    </span>
    <SmallButton variant="ghost" onClick={() => copyGiroFieldText(text, label)}>
      {button}
    </SmallButton>
  </span>
);
