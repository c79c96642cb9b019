/*
 * Gives each VAT mode a full label, a badge, a short name and a tone; typed as a complete record,
 * so a new mode without an entry won't compile.
 */
import type { VatMode } from '../../core/types';
import type { Tone } from '../../ui';

export const VAT_MODES: Record<VatMode, { label: string; badge: string; short: string; tone: Tone }> = {
  inclusive: {
    label: '부가세 포함 (세액 10% 자동역산)',
    badge: '🧾 부가세 포함 (10% 자동역산)',
    short: '부가세 포함',
    tone: 'success',
  },
  exclusive: {
    label: '세액 별도 (+10% 부가세 별도가산)',
    badge: '➕ 세액 별도 (+10% 별도가산)',
    short: '세액 별도',
    tone: 'info',
  },
  none: {
    label: '세금 미적용 (세액 0원 기장)',
    badge: '🚫 세금 미적용 (세액 0원 기장)',
    short: '세금 미적용',
    tone: 'warn',
  },
};
