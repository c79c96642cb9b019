/** The card of one client, or the line about all of them. */

import { settlementDirection } from '../../books/documents/directions';
import {
  type ClientDirectoryEntry,
  findDirectoryEntry,
  getClientDirectoryMap,
  isSupplier,
} from '../../books/party/directory';
import { withoutMemoTags } from '../../books/party/memo-tags';
import { readableText } from '../../books/readable';
import { sumOf } from '../../books/rules/amounts';
import { claimOfLedger } from '../../books/rules/claims/claims';
import { closingsIn, moneyIn, tellClosings, turnoverOf } from '../../books/rules/ledger/details';
import { getPartyLedger, oldDebtOf } from '../../books/rules/ledger/ledgers';
import { boughtForClient, earnedFrom } from '../../books/site-costs';
import { openWorkFolderPath } from '../../calendar/actions/work-folder';
import { Contacts } from '../../calendar/contacts';
import { naverMapUrl } from '../../calendar/maps';
import { financePrompt, hasFinancePermission } from '../../core/user/rights';
import { formatWon } from '../../core/values/money';
import { openErpVoucherModal } from '../../ledger/voucher/commands';
import {
  Badge,
  Hint,
  Icon,
  Kpi,
  KpiRow,
  Notice,
  quietEmoji,
  SmallButton,
  Spacer,
  Toolbar,
  usePhoneLayout,
} from '../../ui';
import { copyClientStatementForKakao, copyClientTaxInvoiceInfo, settleAllClientUnpaid } from './money';
import { gradeOf, toggleClientProfileEditor } from './profile';
import { asShown } from './search';
import { FirstDouble, OtherSpellings } from './spellings';

/**
 * A grade that is not in GRADES, such as an empty one, gets no badge.
 */
export function GradeBadge({ grade }: { grade: string }) {
  const known = gradeOf(grade);
  return known ? <Badge tone={known.tone}>{known.badge}</Badge> : null;
}

function AllClients() {
  const entries = [...getClientDirectoryMap().values()];
  // Clients with nothing open are left out of both count and sum, so a negative figure would not
  // lessen what the others owe: 300,000 and -100,000 show as one client with 300,000.
  const owing = entries.filter(({ totalUnpaid }) => totalUnpaid > 0);
  return (
    <Toolbar>
      <span>
        <Icon emoji="🏢" /> 등록된 거래처 총 <b>{entries.length}곳</b> ·{' '}
        {hasFinancePermission() ? (
          <>
            누적 총매출 <b>{formatWon(sumOf(entries, (entry) => entry.totalRevenue))}</b>
            {owing.length > 0 && (
              <b class="tone-danger">
                {' '}
                · 🚨 미수금 보유 {owing.length}곳 ({formatWon(sumOf(owing, (entry) => entry.totalUnpaid))})
              </b>
            )}
          </>
        ) : (
          '🔒 매출·미수금 숨김중 (직원 공유모드)'
        )}
      </span>
      <Spacer />
      <Hint>거래처를 클릭하면 해당 업체의 상세 일정·사진·연락처를 볼 수 있습니다</Hint>
    </Toolbar>
  );
}

/** A party that sells to the firm and buys from it is paid and pays. */
function sidesOf(name: string) {
  // At least one side holds for any name. A party that is no supplier counts as paying us even
  // before its first entry; a supplier does so once its sales ledger has a line.
  const isPaidByUs = isSupplier(name);
  return { isPaidByUs, paysUs: !isPaidByUs || getPartyLedger(name, true).length > 0 };
}

/** Opens with the client and what is open. */
function PaymentButtons({ name }: { name: string }) {
  const { isPaidByUs, paysUs } = sidesOf(name);
  // The flag picks the side of the voucher: true records money received from the party, false
  // money paid to it.
  const button = (isSales: boolean, label: string) => (
    <SmallButton
      class="cli-pay"
      onClick={() => openErpVoucherModal('', { direction: settlementDirection(isSales, false), party: name })}
    >
      {label}
    </SmallButton>
  );
  return (
    <>
      {paysUs && button(true, '💵 수금 등록')}
      {isPaidByUs && button(false, '💸 지급 등록')}
    </>
  );
}

/**
 * Settling everything at once is offered while something is unpaid; the two copy buttons stay
 * regardless.
 */
const MoneyButtons = ({ name, totalUnpaid }: ClientDirectoryEntry) => (
  <>
    <SmallButton onClick={() => copyClientTaxInvoiceInfo(name)}>📋 세금계산서 정보복사</SmallButton>
    <SmallButton onClick={() => copyClientStatementForKakao(name)}>💬 거래명세 카톡복사</SmallButton>
    {totalUnpaid > 0 && (
      <SmallButton onClick={() => settleAllClientUnpaid(name)}>✅ 미수금 일괄완납</SmallButton>
    )}
  </>
);

/** What the firm buys from a supplier, and still owes for it. */
function PurchaseFigures({ name }: ClientDirectoryEntry) {
  // The second argument picks the side of the books: false reads purchases here, true reads sales
  // in Figures.
  const ledger = getPartyLedger(name, false);
  const oldDebt = oldDebtOf(name, false);
  const bought = sumOf(ledger, turnoverOf);
  // The sign of the balance chooses the wording. Above zero it is what the firm still owes, in the
  // danger tone; at -50,000 the label turns to an advance payment and the amount shows as 50,000.
  // Planned amounts stand apart in the note.
  const { balance, planned } = claimOfLedger(ledger);
  return (
    <KpiRow>
      <Kpi
        label="📦 누적 매입액"
        value={formatWon(bought)}
        note={oldDebt > 0 && `전기이월 ${formatWon(oldDebt)} 별도`}
      />
      <Kpi
        label="💸 지급 완료액"
        value={formatWon(sumOf(ledger, moneyIn))}
        tone="success"
        note={tellClosings(closingsIn(ledger)).join(' · ')}
      />
      <Kpi
        label={balance < 0 ? '💰 선지급 잔액' : '🚨 남은 미지급금 (줄 돈)'}
        value={formatWon(Math.abs(balance))}
        tone={balance > 0 && 'danger'}
        note={planned > 0 && `이후 예정 ${formatWon(planned)} 별도`}
      />
    </KpiRow>
  );
}

/**
 * Draws on two sources: the totals come from the directory entry, while the balance, the planned
 * amount and the closings are worked out from the sales ledger.
 */
function Figures({ name, totalRevenue, totalPaid, totalUnpaid }: ClientDirectoryEntry) {
  const ledger = getPartyLedger(name, true);
  // A negative balance is money the client paid ahead and takes the place of the unpaid total:
  // with -30,000 the third figure reads 30,000 as an advance. From zero upwards the entry's
  // totalUnpaid is shown.
  const { balance, planned } = claimOfLedger(ledger);
  const oldDebt = oldDebtOf(name);
  const bought = boughtForClient(name);
  // The profit shown is billed less cost, so 1,000,000 billed at a cost of 700,000 gives 300,000,
  // and it can fall below zero. Unfinished work, toCome with its spentAhead, is named in the note
  // and not counted in by this component.
  const { billed, cost, toCome, spentAhead } = earnedFrom(name);
  // Other material and wages in the purchase ledger stand with those who were paid.
  const notes = [
    '부가세 포함',
    toCome > 0 && `끝나지 않은 일 ${formatWon(toCome)} (든 비용 ${formatWon(spentAhead)}) 제외`,
    bought > 0
      ? `연결 현장 매입 ${formatWon(bought)} 뺌`
      : [...getClientDirectoryMap().values()].some((entry) => isSupplier(entry.name)) &&
        '이 거래처에 적은 지출만 뺌',
  ];
  // Conditions that fail leave false among the notes, which is filtered out before joining. The
  // last note, on expenses entered for this client, needs a supplier somewhere in the directory
  // and no linked purchases.
  return (
    <KpiRow>
      <Kpi
        label="📊 누적 매출액"
        value={formatWon(totalRevenue)}
        note={oldDebt > 0 && `전기이월 ${formatWon(oldDebt)} 별도`}
      />
      <Kpi
        label="💵 입금 완료액"
        value={formatWon(totalPaid)}
        tone="success"
        note={tellClosings(closingsIn(ledger)).join(' · ')}
      />
      <Kpi
        label={balance < 0 ? '💰 선입금 잔액' : '🚨 남은 미수금'}
        value={formatWon(balance < 0 ? -balance : totalUnpaid)}
        tone={totalUnpaid > 0 && 'danger'}
        note={planned > 0 && `이후 예정 ${formatWon(planned)} 별도`}
      />
      <Kpi
        label="💎 순수익 (지출차감)"
        value={formatWon(billed - cost)}
        note={notes.filter(Boolean).join(' · ')}
        tone="info"
      />
    </KpiRow>
  );
}

/**
 * A link needs a value as well as an address: an empty phone still yields the address "tel:",
 * which would otherwise be a link to nothing. Web addresses open in a new tab, others such as tel:
 * in place. An empty value shows as a dash.
 */
const Fact = ({ label, value, href }: { label: string; value: string; href?: string }) => (
  <span>
    {quietEmoji(label)}:{' '}
    <b>
      {href && value ? (
        <a href={href} target={href.startsWith('http') ? '_blank' : undefined} rel="noreferrer">
          {value}
        </a>
      ) : (
        value || '-'
      )}
    </b>
  </span>
);

function OneClient({ entry }: { entry: ClientDirectoryEntry }) {
  // Gates the figures, the payment buttons and the copy and settle buttons alike. Without the
  // right, one button that calls financePrompt stands in for the last group.
  const showsMoney = hasFinancePermission();
  const isOnSite = usePhoneLayout();
  // The ledger's settings stand in the memo as tags, so they are taken out first; if no text is
  // left, the notice is not drawn.
  const memo = readableText(withoutMemoTags(entry.memo));
  const { isPaidByUs, paysUs } = sidesOf(entry.name);
  // Decides with paysUs which figures appear. A supplier with lines on both sides gets both rows,
  // one with sales alone gets just the sales row, and one without any lines still gets the
  // purchase row, so some row is drawn for whoever may see money.
  const hasPurchases = isPaidByUs && getPartyLedger(entry.name, false).length > 0;
  return (
    <>
      <Toolbar>
        <h3>{quietEmoji(`🏢 ${entry.name}`)}</h3>
        <GradeBadge grade={entry.grade} />
        <Hint>
          {entry.manager && `👤 ${entry.manager} `}(총 {entry.count}건 · 사진 {entry.photoCount}장)
        </Hint>
      </Toolbar>
      {showsMoney && paysUs && <Figures {...entry} />}
      {showsMoney && (hasPurchases || !paysUs) && <PurchaseFigures {...entry} />}
      <div class="cli-facts">
        <Fact label="👤 담당자/대표" value={entry.manager} />
        <Fact label="📞 연락처" value={entry.phone} href={`tel:${entry.phone}`} />
        <Fact label="🔢 사업자번호" value={entry.bizNumber} />
        <Fact label="✉️ 계산서 이메일" value={entry.email} />
        {entry.bizType && <Fact label="🏷️ 업태/종목" value={entry.bizType} />}
        <Fact label="📍 주소" value={entry.location} href={naverMapUrl(entry.location)} />
      </div>
      {isOnSite && <Contacts phone={entry.phone} place={entry.location} />}
      {memo && (
        <Notice tone="warn">
          📝 <b>고정 특이사항:</b> {memo}
        </Notice>
      )}
      <Toolbar class="cli-actions">
        {showsMoney && <PaymentButtons name={entry.name} />}
        <SmallButton onClick={() => toggleClientProfileEditor(true, entry.name)}>
          ✏️ 거래처 사업자·담당자 수정
        </SmallButton>
        {entry.workFolder && (
          <SmallButton onClick={() => openWorkFolderPath(entry.workFolder)}>📂 거래처 폴더 열기</SmallButton>
        )}
        {showsMoney ? (
          <MoneyButtons {...entry} />
        ) : (
          <SmallButton onClick={() => financePrompt('거래처 매출·미수금·거래명세서 열람')}>
            🔑 매출·명세서 권한해제
          </SmallButton>
        )}
      </Toolbar>
    </>
  );
}

/**
 * An empty client and a name the directory does not know both end in the line about all clients,
 * with the first double found anywhere. A known one is compared with the other names instead.
 */
export function Summary({ client }: { client: string }) {
  // The entry's own counts are not shown: asShown replaces them with the jobs and photos that the
  // present user may see.
  const entry = findDirectoryEntry(client);
  return (
    <div id="client-summary-box">
      {entry ? <OtherSpellings name={client} /> : <FirstDouble />}
      {entry ? <OneClient entry={asShown(entry)} /> : <AllClients />}
    </div>
  );
}
