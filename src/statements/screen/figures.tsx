/** The four figures above the list. */

import type { ComponentChildren } from 'preact';
import { tellClosings } from '../../books/rules/ledger/details';
import { today } from '../../core/values/dates';
import { formatWon } from '../../core/values/money';
import { Icon, Kpi, KpiRow, quietEmoji } from '../../ui';
import type { Listing } from '../model/listing';
import { nounsOf } from '../nouns';
import { openPsmUnpaidVendorsModal } from '../unpaid/commands';

/** The sums beside it are those of the period, and money that came in since is in this balance. */
const dayText = ({ window: { endDate } }: Listing) => (endDate && endDate < today() ? '오늘 현재 · ' : '');

/** What is planned for later days is listed, but in no balance. */
const plannedText = ({ planned }: Listing) => (planned > 0 ? `이후 예정 ${formatWon(planned)} 별도 · ` : '');

/**
 * The first matching case wins: a party with prepaid credit, then a party with an unpaid or
 * planned amount, then the whole side. A party with both credit and planned amounts therefore gets
 * the prepaid text. Figures puts its own prefixes before the note and `parts` splits the result at
 * ' · ', so this separator may stand only where a new part begins.
 */
function balanceTexts({ party, overview, isSales }: Listing): { label: string; note: string } {
  const { unpaid, open, prepaid, prepaidLong } = nounsOf(isSales);
  const { totalUnpaid, unpaidRowCount, totalCredit, creditPartyCount } = overview;
  const owing = overview.unpaidParties.length;
  const all = `전체 총 ${unpaid} ${formatWon(totalUnpaid)}`;
  if (party?.prepaidCredit)
    return { label: `💰 [${party.name}] ${prepaidLong} 잔액`, note: `새 전표 저장 시 자동 차감 · ${all}` };
  // A planned amount is enough here: a party that owes nothing yet, but has something planned,
  // still gets a label with its own name.
  if (party?.unpaidAmount || party?.planned)
    return { label: `🚨 [${party.name}] ${unpaid} 잔액`, note: `${all} · ${owing}곳 · 클릭 시 목록` };
  const label = isSales ? '🚨 미수금 잔액 (외상매출금 · 받을 돈)' : '🚨 미지급 잔액 (외상매입금 · 줄 돈)';
  // Only a selected party without credit, debt or planned amounts gets this far, which is why its
  // 0원 can be fixed text. When the whole side owes nothing either, `totalUnpaid` is 0 and the last
  // return answers instead.
  if (party && totalUnpaid)
    return {
      label,
      note: `전체 ${owing}곳 · ${open} ${unpaidRowCount}건 (현재 [${party.name}] 0원 · 클릭 시 목록)`,
    };
  // The leading separator makes the credit a part of its own in `parts`. Without credit the string
  // is empty, so no dangling separator is left.
  const credit = totalCredit ? ` · 💰 ${prepaid} ${creditPartyCount}곳 ${formatWon(totalCredit)}` : '';
  return { label, note: `${unpaid} 거래처 ${owing}곳 · 총 ${unpaidRowCount}건${credit}` };
}

/** One line, whose tooltip has the whole text where it is cut off. */
const line = (id: string, text: string, aside?: ComponentChildren) => (
  <span id={id} class="psm-kpi-line">
    <span class="truncate" title={text}>
      {quietEmoji(text)}
    </span>
    {aside}
  </span>
);

/** One line of as many parts as fit: an amount is shown whole or not at all. */
const parts = (id: string, text: string) => (
  <span id={id} class="psm-kpi-parts" title={text}>
    {text.split(' · ').map((part, at) => (
      <span key={part}>
        {at > 0 && ' · '}
        {quietEmoji(part)}
      </span>
    ))}
  </span>
);

/**
 * Supply and VAT are joined by ' / ' and not by ' · ', so `parts` keeps the two amounts together,
 * while the declared tax becomes a second part that can be left out on its own.
 */
const taxText = ({ sums, taxed }: Listing) => {
  const told = ({ supply, vat }: Pick<typeof sums, 'supply' | 'vat'>) =>
    `공급가 ${formatWon(supply)} / 세액 ${formatWon(vat)}`;
  return told(sums) + (taxed ? ` · 🧾 신고 기준 세액 ${formatWon(taxed.vat)}` : '');
};

export function Figures({ listing }: { listing: Listing }) {
  const { isSales, party, book, rows, sums, balance } = listing;
  const nouns = nounsOf(isSales);
  const { label, note } = balanceTexts(listing);
  // A party takes precedence over a book: with both set, only the party is named.
  const scope = party
    ? `✔ [${party.name}] 선택 조회 중`
    : book
      ? `✔ [📒 ${book}] 장부 조회 중`
      : `전체 ${nouns.party} 통합 조회 중`;
  // All four tiles read the same listing, so they agree with each other. The balance keeps its
  // sign until it is drawn: -30000 is shown as 30000 after the prepaid noun and without the danger
  // tone, 0 is plain, and only an amount above 0 is marked as danger.
  return (
    <KpiRow>
      <Kpi
        id="psm-kpi-count"
        label={line(
          'psm-kpi-lbl-1',
          isSales ? '🏢 등록 매출거래처 / 출고·수금전표' : '🏢 등록 매입거래처 / 입고·지급전표',
        )}
        value={`${party ? 1 : listing.overview.parties.length}개 ${nouns.party} · ${rows.length}건`}
        note={parts('psm-kpi-count-sub', scope)}
      />
      <Kpi
        id="psm-kpi-total"
        label={line(
          'psm-kpi-lbl-2',
          isSales ? '💰 총 매출 합계 (공급가+부가세)' : '📦 총 매입 합계 (공급가+부가세)',
        )}
        value={formatWon(sums.total)}
        note={parts('psm-kpi-supply-vat', taxText(listing))}
      />
      <Kpi
        id="psm-kpi-unpaid"
        tileId="psm-kpi-card-unpaid"
        title="클릭하여 미수·미지급 거래처 목록과 금액 확인하기"
        label={line(
          'psm-kpi-lbl-3',
          label,
          <span class="psm-kpi-pill">
            <Icon emoji="📋" /> 목록보기 <Icon emoji="👆" />
          </span>,
        )}
        value={
          balance < 0 ? (
            <span class="tone-credit">{`${nouns.prepaid} ${formatWon(-balance)}`}</span>
          ) : (
            formatWon(balance)
          )
        }
        tone={balance > 0 && 'danger'}
        note={parts('psm-kpi-unpaid-sub', dayText(listing) + plannedText(listing) + note)}
        onClick={openPsmUnpaidVendorsModal}
      />
      <Kpi
        id="psm-kpi-paid"
        title="돈이 오간 날짜에 들어갑니다. 일하기 전에 오간 선금만 그 일의 날짜에 들어갑니다"
        label={line(
          'psm-kpi-lbl-4',
          isSales ? '✅ 당기 수금액 & 세금계산서 발행' : '✅ 당기 지급액 & 세금계산서 수취',
        )}
        value={formatWon(sums.paid)}
        tone={sums.paid > 0 && 'success'}
        note={parts(
          'psm-kpi-tax-sub',
          [...tellClosings(sums.closings), `계산서 미${nouns.invoice} ${listing.unissuedCount}건`].join(
            ' · ',
          ),
        )}
      />
    </KpiRow>
  );
}
