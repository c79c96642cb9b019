import { isSupplier } from '../../books/party/directory';
import { claimOn } from '../../books/rules/ledger/ledgers';
import { certainMoney, type MoneyKind, type MoneyOption } from '../../books/titles/money';
import { hasInvoice } from '../../books/titles/payment-note';
import { hasToPay } from '../../books/titles/settled-debt';
import { sameValue } from '../../core/sync/merge/values';
import { formatKRWShort, formatWon, withVat } from '../../core/values/money';
import { wordsFor } from '../../korean/vocabulary';
import { Choices, Icon, SmallButton } from '../../ui';

const LABELS: Record<MoneyKind, string> = {
  billed: '청구',
  offered: '견적',
  paid: '받음',
  received: '밀린 돈 받음',
  repaid: '밀린 돈 줌',
  prepaid_in: '선금으로 받음',
  prepaid_out: '선금으로 줌',
  spent: '지출',
  carried: '이월 미수',
};

/** 1,700만원, but never rounded: 185,500원 */
const shortWon = (sum: number) => (sum % 1000 ? formatWon(sum) : formatKRWShort(sum));

/** Of "일부 입금" only the user knows the sum. */
const TO_BE_TYPED = '받은 금액 적기';

/** Beside a debt that the money may pay, 받음 alone would book a second sale. */
const NEW_AND_PAID = '새 일, 이미 받음';
/** Of a client who owes nothing, who pays for work that is still to be billed. */
const IN_ADVANCE = '선금으로 받음';
type Labelled = Pick<
  MoneyOption,
  'kind' | 'sum' | 'party' | 'received' | 'cost' | 'bill' | 'isRest' | 'isAnybodys'
>;
const isInAdvance = ({ kind, party }: Labelled) =>
  kind === 'received' && party !== '' && !isSupplier(party) && !hasToPay(party);
/** What is paid for work that is planned is no overdue debt. */
const isForPlanned = ({ kind, party }: Labelled) =>
  kind === 'received' && party !== '' && !isSupplier(party) && claimOn(party).balance <= 0;

/**
 * "1,700만원 청구", "지출": the sum stands on the button where it differs from the one before, or from another of its kind.
 */
export const labelsOf = (options: readonly Labelled[]) =>
  options.map((option, at) => {
    const { kind, sum, party, received, cost, bill, isRest } = option;
    if (!sum) return TO_BE_TYPED;
    if (isRest) return `선금의 잔금 (모두 ${shortWon(sum)})`;
    if (bill) return `${bill.name}의 선금`;
    if (kind === 'prepaid_in' || kind === 'prepaid_out')
      return options[0]?.bill ? '다음 거래의 선금' : `${shortWon(sum)} ${LABELS[kind]}`;
    if (isInAdvance(option)) return `${shortWon(sum)} ${IN_ADVANCE}`;
    if (isForPlanned(option)) return `예정된 일 ${shortWon(sum)} 받음`;
    if (kind === 'carried' && isSupplier(party)) return `${shortWon(sum)} 이월 미지급`;
    if (kind === 'received' || kind === 'repaid')
      return `${option.isAnybodys ? `${party} ` : ''}${LABELS[kind].replace('돈', shortWon(sum))}`;
    const label =
      kind === 'paid' && options.some((other) => other.kind === 'received' && !isInAdvance(other))
        ? NEW_AND_PAID
        : LABELS[kind];
    const part = [
      received ? ` · ${shortWon(received)} ${kind === 'spent' ? '지급' : LABELS.paid}` : '',
      cost ? ` · ${shortWon(cost)} ${LABELS.spent}` : '',
    ].join('');
    const isSameSum = sum === options[at - 1]?.sum;
    const isClear = isSameSum && options.every((other) => other.kind !== kind || other.sum === sum);
    return (isClear ? label : `${shortWon(sum)} ${label}`) + part;
  });

/** "지난번 외상 3만원 받음" is no sale of today, whether or not the books know of that debt, nor is "콘센트 55만원 계산서 받음". */
const OF_DEBT = new RegExp(`${wordsFor('credit', 'owed', 'rest')}|밀린|(?<![가-힣])(?:지난|저번|예전)`);
/** 100만원 못 받음 */
const HAS_NOT_COME = /(?<![가-힣])(?:못|안|덜)\s받음\s*$/;
const lastWord = (text: string) => text.trimEnd().split(' ').at(-1);

/**
 * Who ends a line with what stands on one of the buttons, as in "장갑 1만8천원 지출", has pressed it. But not the 받음 of
 * "하늘카페 30만원 받음" where a debt that it may pay is likelier, nor that of "간판 60 계약금 20 받음".
 */
export function saidOption(text: string, options: readonly MoneyOption[]): MoneyOption | undefined {
  const said = options.find(
    ({ kind }) =>
      lastWord(LABELS[kind]) === lastWord(text) &&
      !(kind === 'paid' && (OF_DEBT.test(text) || hasInvoice(text) || HAS_NOT_COME.test(text))),
  );
  // Whom nobody has named owes no sale: "30만원 받음"
  if (options[0]?.isAnybodys) return undefined;
  // "간판 150 반 받음"
  const isSaid = said && !options[0]?.received && text.trimEnd().endsWith(` ${LABELS[said.kind]}`);
  // A bill may have its VAT on top of what has come.
  const isOneSum = options.every(({ sum }) => [sum, withVat(sum)].includes(said?.sum ?? 0));
  return isSaid && isOneSum ? said : certainMoney(text, options);
}

interface MoneyChoiceProps {
  id: string;
  options: readonly MoneyOption[];
  /** Nothing: the sum is not to be written down. */
  onChoose: (option: MoneyOption | undefined) => void;
  /** For a screen without fields that would show it; null for nothing. */
  chosen?: MoneyOption | null | undefined;
  /** What is booked if the user chooses nothing else. */
  whenSaved?: string | undefined;
}

export function MoneyChoice({ id, options, onChoose, chosen, whenSaved }: MoneyChoiceProps) {
  const labels = labelsOf(options);
  const isChosen = (option: MoneyOption | null) =>
    chosen === undefined ? undefined : sameValue(option, chosen);
  const none = (
    <SmallButton variant="ghost" active={isChosen(null)} onClick={() => onChoose(undefined)}>
      적지 않음
    </SmallButton>
  );
  // Where any choice is a guess, the harmless one stands first.
  const isGuess = options[0]?.isAnybodys;
  return (
    <Choices
      id={id}
      question={
        <>
          <Icon emoji="💰" /> {whenSaved ? `저장하면: ${whenSaved}` : '금액을 어떻게 적을까요?'}
        </>
      }
    >
      {isGuess && none}
      {options.map((option, at) => (
        <SmallButton key={labels[at]} active={isChosen(option)} onClick={() => onChoose(option)}>
          {labels[at]}
        </SmallButton>
      ))}
      {!isGuess && none}
    </Choices>
  );
}
