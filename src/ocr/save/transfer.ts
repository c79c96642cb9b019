/** Money that was sent or received is mostly for what stands in the ledger: booked as a new deal, it would count twice. */
import { bookEntry, entryFor, markProven } from '../../books/entries';
import { othersCalled } from '../../books/party/whose';
import { debtorsFor } from '../../books/rules/claims/debtors';
import { claimOn, isInBooks } from '../../books/rules/ledger/ledgers';
import { type MoneyFact, type Purpose, purposesOf } from '../../books/rules/purpose';
import { serializeEventImages } from '../../core/device/images';
import { toastWhenSaved } from '../../core/outcome';
import { showToast } from '../../core/toast';
import { formatWon } from '../../core/values/money';
import { askWhichWay, chooseAction, confirmAction } from '../../ui';
import { readForm } from '../studio/state';

/**
 * `newDeal` is more than a label: askWhose compares the chosen option with it, so it must differ
 * from each debtor's label and from UNDECIDED. `open` and `noted` are set into running sentences
 * with their Korean particles, so a new word has to fit those too.
 */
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

/**
 * It is neither `newDeal` nor a key of the debtors' map, so choosing it gives undefined, just as
 * closing the dialog does, and nothing is booked.
 */
const UNDECIDED = '아직 모름 (등록하지 않기)';

/** Who owes this money, chosen among all who owe some. */
async function askWhose({ party, isSales, total }: Transfer, hasTwin: boolean): Promise<string | undefined> {
  // Three answers leave here: a party's name, '' for a new deal, and undefined when the user
  // decides nothing. Callers must keep '' and undefined apart.
  const words = WORDS[isSales ? 'sales' : 'purchase'];
  const debtors = debtorsFor(total, isSales);
  // The firm pays many whom it never owed.
  const likely = isSales ? debtors : debtors.filter(({ isExact }) => isExact);
  // With nobody to choose from there is no question; the money counts as a new deal.
  if (!likely.length) return '';
  const named = new Map(
    likely.map((debtor) => [`${debtor.party} · ${words.open} ${formatWon(debtor.left)}`, debtor.party]),
  );
  // The way out stands first unless the first debtor owes exactly this sum. For purchases the list
  // holds exact matches alone, so it isn't offered there.
  const chosen = await chooseAction({
    title: words.who,
    text: `${party ? `[${party}]은(는) ${hasTwin ? '여러 거래처의' : '장부에 없는'} 이름입니다.` : words.unread} 이미 적은 거래의 돈이면 그 거래처를 골라 주세요. ${formatWon(total)}을 ${words.noted}으로 적습니다.`,
    options: [...(likely[0]!.isExact ? [] : [UNDECIDED]), ...named.keys(), words.newDeal],
  });
  // A closed dialog looks up '', which no label can be, and so ends as undefined.
  return chosen === words.newDeal ? '' : named.get(chosen ?? '');
}

function owedOf(party: string, isSales: boolean): number {
  const { total, planned } = claimOn(party, isSales);
  return total + planned;
}

/**
 * Asking and booking both build their fact here, so purposesOf judges the same kind of fact each
 * time.
 */
const factOf = ({ party, isSales, date, total }: Transfer): MoneyFact => ({
  ...{ party, isSales, date, sum: total },
  ...{ isMoved: true, names: 'nothing' },
});

export interface Payment {
  /** Empty for the money of a new deal. */
  payer: string;
  /** What it is for, where the user has said so. */
  purpose?: Purpose['is'];
}

/** Whose payment it is, and for what; undefined when the user doesn't go on. */
export async function askWhosePayment(transfer: Transfer): Promise<Payment | undefined> {
  // The questions go from cheap to costly mistakes: is the money already noted, then whose it is,
  // then what it is for. An earlier answer can end the later ones.
  const { party, isSales, date, total } = transfer;
  const words = WORDS[isSales ? 'sales' : 'purchase'];
  // Another party of the same name matters only while it has something open on this side. Then the
  // name alone can't settle whose money it is.
  const hasTwin = othersCalled(party).some((other) => owedOf(other, isSales) > 0);
  const isKnown = isInBooks(party) && !hasTwin;
  // An uncertain name is blanked, so that the search for a noted payment doesn't hang on it. Only
  // the first purpose is looked at.
  const [noted] = purposesOf({ ...factOf(transfer), isPaper: true, ...(!isKnown && { party: '' }) });
  if (noted?.is === 'noted') {
    const { id, vendorName, date: day } = noted.row;
    const isOther = await confirmAction({
      title: '이미 적은 돈인가요?',
      text: `장부에 [${vendorName}] ${day} ${words.noted} ${formatWon(total)}이 있습니다. 그 돈이면 취소해 주세요.`,
      confirmLabel: '다른 돈입니다',
    });
    // Cancelling means that it is the noted money: its row is marked with this transfer's day, and
    // undefined keeps the caller from booking it again.
    if (!isOther) {
      void markProven(id, date);
      return undefined;
    }
  }
  // No purpose is given on this path; bookPayment then falls back to 'settles'.
  if (!isKnown) {
    const payer = await askWhose(transfer, hasTwin);
    return payer === undefined ? undefined : { payer };
  }
  const purposes = purposesOf(factOf(transfer)).filter(({ is }) => is !== 'noted');
  const [likeliest, other] = purposes;
  const advance = likeliest?.is === 'rest' ? likeliest.advance : 0;
  const onAccount = isSales ? '선입금' : '선지급금';
  const labels: Partial<Record<Purpose['is'], string>> = {
    new: words.newDeal,
    settles: `${words.noted}으로 적기`,
    rest: `나머지 돈으로 적기`,
    onAccount: `${onAccount}에 더하기`,
  };
  // With an advance of 300,000 and 700,000 moved now, the text offers to note 1,000,000 in all.
  // Without an advance it names what is still open.
  const text = advance
    ? `장부에 [${party}] ${onAccount} ${formatWon(advance)}이 있습니다. 그 일의 나머지 돈이면 모두 ${formatWon(advance + total)}으로 적습니다.`
    : `장부에 [${party}] ${words.open} ${formatWon(owedOf(party, isSales))}이 남아 있습니다. 그 돈이면 ${formatWon(total)}을 ${words.noted}으로 적습니다.`;
  // A question is asked only when there are two purposes or more, and the likeliest is listed
  // last. A single one is taken as it is.
  const purpose = other
    ? await askWhichWay({
        title: '이미 적은 거래의 돈인가요?',
        text,
        choices: purposes.toReversed().map(({ is }) => ({ value: is, label: labels[is] ?? words.newDeal })),
      })
    : likeliest?.is;
  return purpose && { payer: purpose === 'new' ? '' : party, purpose };
}

/** Answers the voucher's id, or nothing when it was refused. */
export function bookPayment({ payer, purpose }: Payment, isSales: boolean, photo: string) {
  // Day and sum are read from the form now, not from the transfer that the questions were about.
  const { date, totalAmount, vendorName } = readForm();
  const { noted, open } = WORDS[isSales ? 'sales' : 'purchase'];
  // The purposes are worked out again for the chosen payer, because the answer holds just the kind
  // and the entry needs the whole purpose.
  const fact = factOf({ party: payer, isSales, date, total: totalAmount });
  const isMeant = (each: Purpose): each is Exclude<Purpose, { is: 'noted' | 'refund' }> =>
    each.is === purpose;
  const booked = bookEntry({
    ...entryFor(fact, purposesOf(fact).find(isMeant) ?? { is: 'settles' }),
    memo: vendorName === payer ? '' : vendorName,
    columns: { image_data: serializeEventImages(photo ? [photo] : []) },
    data: { provenDays: [date] },
  });
  if ('problem' in booked) {
    showToast(booked.problem, 'warn');
    return undefined;
  }
  // An overpaid balance of -10,000 is told as 0 left.
  const left = Math.max(0, booked.balanceAfter);
  const text = `💰 [${payer}] ${noted} ${formatWon(totalAmount)}을 장부에 적었습니다. 남은 ${open} ${formatWon(left)}`;
  return { id: booked.event.id, told: toastWhenSaved(booked.outcome, text + booked.repeatNote) };
}
