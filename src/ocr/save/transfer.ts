/** Money that was sent or received is mostly for what stands in the ledger: booked as a new deal, it would count twice. */
import { bookEntry } from '../../books/entries';
import { othersCalled } from '../../books/party/whose';
import { sumOf } from '../../books/rules/amounts';
import { debtorsFor } from '../../books/rules/claims/debtors';
import { isPayable } from '../../books/rules/ledger/details';
import { getPartyLedger, getPartyLedgers, isInBooks } from '../../books/rules/ledger/ledgers';
import { dayOfSamePayment } from '../../books/rules/repeats';
import { serializeEventImages } from '../../core/device/images';
import { toastWhenSaved } from '../../core/outcome';
import { showToast } from '../../core/toast';
import { formatWon } from '../../core/values/money';
import { askWhichWay, chooseAction, confirmAction } from '../../ui';
import { readForm } from '../studio/state';

const WORDS = {
  sales: {
    open: '받을 돈',
    noted: '수금',
    who: '누가 보낸 돈인가요?',
    unread: '보낸 사람을 읽지 못했습니다.',
    newDeal: '새 매출로 등록',
  },
  purchase: {
    open: '줄 돈',
    noted: '지급',
    who: '누구에게 보낸 돈인가요?',
    unread: '받은 사람을 읽지 못했습니다.',
    newDeal: '새 매입으로 등록',
  },
};

interface Transfer {
  /** As the books name it; empty when nobody is named. */
  party: string;
  isSales: boolean;
  date: string;
  total: number;
}

const UNDECIDED = '아직 모름 (등록하지 않기)';

/** Who owes this money, chosen among all who owe some. */
async function askWhose({ party, isSales, total }: Transfer, hasTwin: boolean): Promise<string | undefined> {
  const words = WORDS[isSales ? 'sales' : 'purchase'];
  const debtors = debtorsFor(total, isSales);
  // The firm pays many whom it never owed.
  const likely = isSales ? debtors : debtors.filter(({ isExact }) => isExact);
  if (!likely.length) return '';
  const named = new Map(
    likely.map((debtor) => [`${debtor.party} · ${words.open} ${formatWon(debtor.left)}`, debtor.party]),
  );
  const chosen = await chooseAction({
    title: words.who,
    text: `${party ? `[${party}]은(는) ${hasTwin ? '여러 거래처의' : '장부에 없는'} 이름입니다.` : words.unread} 이미 적은 거래의 돈이면 그 거래처를 골라 주세요. ${formatWon(total)}을 ${words.noted}으로 적습니다.`,
    options: [...(likely[0]!.isExact ? [] : [UNDECIDED]), ...named.keys(), words.newDeal],
  });
  return chosen === words.newDeal ? '' : named.get(chosen ?? '');
}

const owedOf = (party: string, isSales: boolean) =>
  sumOf(getPartyLedger(party, isSales).filter(isPayable), (row) =>
    Math.max(0, row.totalAmount - row.receivedAmount),
  );

/** The party whose payment it is, empty for the money of a new deal; undefined when the user doesn't go on. */
export async function askWhosePayment(transfer: Transfer): Promise<string | undefined> {
  const { party, isSales, date, total } = transfer;
  const words = WORDS[isSales ? 'sales' : 'purchase'];
  const isKnown = isInBooks(party);
  const hasTwin = isKnown && othersCalled(party).some((other) => owedOf(other, isSales) > 0);
  const payers = isKnown && !hasTwin ? [party] : [...getPartyLedgers(isSales).keys()];
  for (const payer of payers) {
    const day = dayOfSamePayment(payer, isSales, { date, sum: total });
    if (!day) continue;
    const isOther = await confirmAction({
      title: '이미 적은 돈인가요?',
      text: `장부에 [${payer}] ${day} ${words.noted} ${formatWon(total)}이 있습니다. 그 돈이면 취소해 주세요.`,
      confirmLabel: '다른 돈입니다',
    });
    if (!isOther) return undefined;
    break;
  }
  if (!isKnown || hasTwin) return askWhose(transfer, hasTwin);
  const owed = owedOf(party, isSales);
  if (!owed) return '';
  const answer = await askWhichWay({
    title: '이미 적은 거래의 돈인가요?',
    text: `장부에 [${party}] ${words.open} ${formatWon(owed)}이 남아 있습니다. 그 돈이면 ${formatWon(total)}을 ${words.noted}으로 적습니다.`,
    choices: { new: words.newDeal, payment: `${words.noted}으로 적기` },
  });
  return answer && (answer === 'payment' ? party : '');
}

/** Answers the voucher's id, or nothing when it was refused. */
export function bookPayment(payer: string, isSales: boolean, photo: string) {
  const { date, totalAmount, vendorName } = readForm();
  const { noted, open } = WORDS[isSales ? 'sales' : 'purchase'];
  const booked = bookEntry({
    direction: isSales ? 'collection' : 'payment',
    party: payer,
    date,
    amount: totalAmount,
    memo: vendorName === payer ? '' : vendorName,
    columns: { image_data: serializeEventImages(photo ? [photo] : []) },
  });
  if ('problem' in booked) {
    showToast(booked.problem, 'warn');
    return undefined;
  }
  const left = Math.max(0, booked.balanceAfter);
  const text = `💰 [${payer}] ${noted} ${formatWon(totalAmount)}을 장부에 적었습니다. 남은 ${open} ${formatWon(left)}`;
  return { id: booked.event.id, told: toastWhenSaved(booked.outcome, text + booked.repeatNote) };
}
