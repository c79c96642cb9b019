/** A title's money that is not the job's amount, because it can't be told whose or what it is. */
import { hasOwnMoneyForm } from '../../books/rules/classify';
import { namesStage } from '../../books/rules/stages';
import { type PriceOffer, parseScheduleSmartTitle, priceToConfirm } from '../../books/titles/smart-title';
import { namesSeveralClients } from '../../books/titles/title-client';
import { hasFinancePermission } from '../../core/rights';
import { formatAmount } from '../../core/values/money';
import { hasSum } from '../../korean/amounts';
import type { EventForm } from '../event-modal/form';
import { sourceOfForm } from '../event-modal/open';
import { paysOpenJob } from './auto-sale';

const NOT_BILLED = '청구액으로 잡지 않았습니다.';

function whatToDo(title: string): string {
  if (namesSeveralClients(title))
    return '제목에 거래처가 여러 곳입니다. 일정을 거래처별로 나누거나, 거래처와 청구액을 직접 적어 주세요.';
  return `제목의 금액은 ${NOT_BILLED} ${
    namesStage(title)
      ? '이미 청구한 공사의 돈이면 그대로 두고, 들어오면 수금으로 적어 주세요.'
      : '받을 금액이면 청구액에, 이미 받은 돈이면 받은 금액에, 쓴 돈이면 지출에 적어 주세요.'
  }`;
}

export function unbookedPrice(form: EventForm): { text: string; offer?: PriceOffer } | undefined {
  const { title, client, amount, paymentStatus, extraQuoteData } = form;
  const stored = sourceOfForm();
  const hasOtherMoney =
    paymentStatus === 'expense' ||
    extraQuoteData?.isPurchaseStatement ||
    Boolean(stored && hasOwnMoneyForm(stored));
  if (amount || hasOtherMoney || !hasFinancePermission()) return undefined;
  const parse = parseScheduleSmartTitle(title, client);
  if (parse.hasPrice)
    return paysOpenJob(parse)
      ? {
          text: `이미 청구한 미수의 입금으로 보아 ${NOT_BILLED} 입금은 그 일정에서 수금으로, 새 일이면 청구액에 직접 적어 주세요.`,
        }
      : undefined;
  const offer = priceToConfirm(title, client);
  if (offer)
    return {
      text: `제목의 ${offer.typed ?? formatAmount(offer.value)}이(가) 금액인지 알 수 없어 ${NOT_BILLED}`,
      offer,
    };
  return hasSum(title) ? { text: whatToDo(title) } : undefined;
}
