/** The unpaid parties on paper. */
import { formatWon } from '../../core/values/money';
import { A4Sheet, documentHtml, HeadRow, RowsWithEnding } from '../../ui';
import type { SideOverview } from '../model/parties';
import { nounsOf } from '../nouns';
import { contactOf } from './list';
import css from './sheet.css?inline';

/**
 * Makes a title and a finished HTML document from the overview of one side, in the order in which
 * the overview holds the parties. It reads nothing but its arguments, so the caller decides on the
 * side and the day. A party without contact or first date gets a dash, which keeps the cell from
 * being empty. The total comes from the overview and isn't added up here; its label spans five of
 * the six columns, so a change to the headings must change that span too.
 */
export function unpaidSheet({ unpaidParties, totalUnpaid }: SideOverview, isSales: boolean, day: string) {
  const { unpaidLong: noun, open } = nounsOf(isSales);
  const title = `${noun} 거래처 현황표`;
  const sheet = (
    <A4Sheet>
      <h1>{noun} 거래처별 잔액 현황표</h1>
      <p class="sheet-facts">
        <span>기준일: {day}</span>
        <span>
          총 {unpaidParties.length}곳 · 합계 {formatWon(totalUnpaid)}
        </span>
      </p>
      <table>
        <HeadRow
          heads={['No', '거래처명', '담당자 / 연락처', `${open}건수`, `최초${open}일`, `${noun} 잔액`]}
        />
        <RowsWithEnding
          rows={unpaidParties.map((party, index) => (
            <tr key={party.name}>
              <td class="center">{index + 1}</td>
              <td>
                <b>{party.name}</b>
              </td>
              <td>{contactOf(party, ' / ') || '-'}</td>
              <td class="center">{party.unpaidCount}건</td>
              <td class="center">{party.oldestUnpaidDate || '-'}</td>
              <td class="number">{formatWon(party.unpaidAmount)}</td>
            </tr>
          ))}
        >
          {/* Not a table footer, which would be repeated on every printed page. */}
          <tr>
            <th colSpan={5}>총 합계</th>
            <th class="number">{formatWon(totalUnpaid)}</th>
          </tr>
        </RowsWithEnding>
      </table>
    </A4Sheet>
  );
  // The style sheet is imported as text and travels inside the document, which therefore doesn't
  // depend on the styles of the app's own page.
  return { title, html: documentHtml(sheet, { title, css }) };
}
