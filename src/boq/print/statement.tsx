/** The statement set that a public client receives: cover, cost statement, summary and bill. */
import { Fragment } from 'preact';
import { cx } from '../../ui/classes';
import { A4Sheet, RowsWithEnding } from '../../ui/document/html';
import { type BoqCostResult, type BoqSectionSummary, effectiveVat, typeOf } from '../model/engine';
import { fmt, fmtDec } from '../model/numbers';
import { overheadsOf } from '../model/overheads';
import { projectTitle } from '../model/projects';
import { companyOf, retirementNoteOf, vatBasisOf, yearAndMonth } from '../model/texts';
import type { BoqProject } from '../model/types';

/**
 * Both parts have to belong together: the result must be computed from this very project, as the
 * sheets print texts from the one beside sums from the other.
 */
interface Props {
  project: BoqProject;
  result: BoqCostResult;
}

/**
 * One cell for each value. Strings are printed as they are, so '-' and '' can hold the place of a
 * unit price; everything else goes through the number format. Under the shared heads a row needs
 * eight values, a pair for each of the four groups.
 */
const Amounts = ({ values }: { values: readonly unknown[] }) => (
  <>
    {values.map((value, index) => (
      <td key={index} class="number">
        {typeof value === 'string' ? value : fmt(value)}
      </td>
    ))}
  </>
);

function Cover({ project, result }: Props) {
  // The hard spaces stretch the two-letter labels to about the width of the three-letter one. The
  // bold firm name is found by the first letter of its label, so changing that label also changes
  // the look.
  const firm: [label: string, value: string][] = [
    ['주\u00a0\u00a0\u00a0소', project.address],
    ['상\u00a0\u00a0\u00a0호', companyOf(project)],
    ['대표자', `${project.ceoName ?? ''} (인)`],
    ['전\u00a0\u00a0\u00a0화', project.tel],
  ];
  return (
    <A4Sheet class="cover">
      <p>{yearAndMonth(project.date ?? '')}</p>
      <h1>{project.docType || '착 공 내 역 서'}</h1>
      <h2>공사명 : {projectTitle(project)}</h2>
      <p class="price">
        공사금액 : {result.koreanContract} ( ₩ {fmt(result.contractPrice)} )
      </p>
      {result.govMatAmt !== 0 && (
        <p class="total-price">
          총공사비(관급포함) : {result.koreanGrand} ( ₩ {fmt(result.grandTotal)} )
        </p>
      )}
      <footer>
        <strong class="client">{project.client || '발주처'} 귀하</strong>
        <div>
          {firm.map(([label, value]) => (
            <p key={label}>
              {label} : {label.startsWith('상') ? <b>{value}</b> : value}
            </p>
          ))}
        </div>
      </footer>
    </A4Sheet>
  );
}

/**
 * Each group spans two columns, a unit price and an amount. With the four columns before them and
 * the remarks after them that makes 4 + 4×2 + 1 = 13, the number of widths in the head. Another
 * group would need two more widths and two more values in each row.
 */
const GROUPS = ['재 료 비', '노 무 비', '경 비', '합 계'];

/** Thirteen columns under two rows of heads, which every printed page repeats. */
const Head = ({ quantity, amounts }: { quantity: string; amounts: readonly string[] }) => (
  <>
    <colgroup>
      {[14.5, 10.5, 4, 7, 7, 8, 7, 8, 6.5, 7.5, 7, 8, 5].map((width, index) => (
        <col key={index} style={{ width: `${width}%` }} />
      ))}
    </colgroup>
    <thead>
      <tr>
        {['품 명', '규 격', '단위', quantity].map((name) => (
          <th key={name} rowSpan={2}>
            {name}
          </th>
        ))}
        {GROUPS.map((name) => (
          <th key={name} colSpan={2}>
            {name}
          </th>
        ))}
        <th rowSpan={2}>비고</th>
      </tr>
      <tr>
        {amounts.map((name, index) => (
          <Fragment key={index}>
            <th>단가</th>
            <th>{name}</th>
          </Fragment>
        ))}
      </tr>
    </thead>
  </>
);

/**
 * What one row of the cost statement needs. The overheads are spread into it as the model delivers
 * them; the other rows are written out by hand.
 */
interface Line {
  name: string;
  /**
   * Printed as it stands, without number formatting. Rows counted as a lump carry 1 here and a
   * unit of their own.
   */
  rate: number;
  /**
   * A percent sign is printed when this is left out.
   */
  unit?: string;
  basis: string;
  amount: number;
  isFixed?: boolean;
  isYellow?: boolean;
  /**
   * May be false so that a caller can write a condition in front of the text; Preact prints
   * nothing for false.
   */
  note?: string | false;
}

/**
 * The cells add up to thirteen columns: four single ones, the basis across seven, the amount and
 * the remark. That puts the amount in the twelfth column, under the total, in line with the sums
 * of the other rows.
 */
const CostLine = ({ line }: { line: Line }) => (
  <tr class={line.isFixed ? 'peach' : undefined}>
    <td>{line.name}</td>
    <td />
    <td class="center">{line.unit ?? '%'}</td>
    <td class="number">{line.rate}</td>
    <td colSpan={7} class="basis">
      {line.basis} {line.note}
    </td>
    <td class={cx('number', line.isYellow && 'yellow')}>{fmt(line.amount)}</td>
    <td class="center">{line.isFixed && '금액고정'}</td>
  </tr>
);

/**
 * The amount comes as finished text, unlike that of a cost line, so that the caller can set a ₩
 * before it. The spans are 1+10+1+1 = 13, which keeps the sum in the twelfth column.
 */
const Total = ({ name, amount, look = 'subtotal' }: { name: string; amount: string; look?: string }) => (
  <tr class={look}>
    <td class="center">{name}</td>
    <td colSpan={10} />
    <td class="number">{amount}</td>
    <td />
  </tr>
);

/**
 * The rows follow the order of the calculation, as each basis refers to sums above it: direct
 * costs, overheads, sub1, general costs and profit, waste and by-products, sub3, tax, contract
 * price. Only the retirement line gets a note; the key that identifies it is taken off before the
 * line is handed on. The tax row uses the effective rate for both its figure and its basis, so the
 * two can't disagree.
 */
function CostStatement({ project, result }: Props) {
  const { rates, directMat, directLab, directExp, directTotal } = result;
  // Dashes stand in the unit price columns. The same eight values fill the one work row and the
  // subtotal beneath it, which are equal because there is just that row.
  const direct = ['-', directMat, '-', directLab, '-', directExp, '-', directTotal];
  return (
    <A4Sheet>
      <h2 class="boxed">공 사 원 가 계 산 서</h2>
      <div class="facts">
        <p>
          공사명: <b>{projectTitle(project)}</b>
        </p>
        <p>
          총공사비: <b>{result.koreanGrand}</b> (₩{fmt(result.grandTotal)}) [순공사비 ₩
          {fmt(result.contractPrice)} / 관급 ₩{fmt(result.govMatAmt)}]
        </p>
        <p class="right">
          작성일: {project.date} 작성자: {companyOf(project)}
        </p>
      </div>
      <table class="cost">
        <Head quantity="수량/요율" amounts={['재료비', '노무비', '경비', '계']} />
        <tbody>
          <tr>
            <td>1-1 건축공사</td>
            <td />
            <td class="center">식</td>
            <td class="number">1</td>
            <Amounts values={direct} />
            <td />
          </tr>
          <tr class="subtotal">
            <td class="center">소 계</td>
            <td colSpan={3} />
            <Amounts values={direct} />
            <td />
          </tr>
          {overheadsOf(result).map(({ key, ...line }) => (
            <CostLine key={key} line={{ ...line, note: key === 'retirement' && retirementNoteOf(result) }} />
          ))}
          <Total name="소 계① (순공사원가)" amount={fmt(result.sub1)} />
          <CostLine
            line={{
              name: '일반관리비',
              rate: rates.generalAdmin,
              basis: '[소계①]*요율',
              amount: result.generalAdmin,
            }}
          />
          <CostLine
            line={{
              name: '이 윤',
              rate: rates.profit,
              basis: '[소계①+일반관리비-직접재료비]*요율',
              amount: result.profit,
            }}
          />
          {(
            [
              ['건설폐기물처리', result.wasteAmt],
              ['작업부산물', result.byproductAmt],
            ] as const
          ).map(([name, amount]) => (
            <CostLine key={name} line={{ name, unit: '식', rate: 1, basis: '공종별집계표 연동', amount }} />
          ))}
          <Total name="[ 계 - 3 ]" amount={fmt(result.sub3)} />
          <CostLine
            line={{
              name: '부가가치세',
              rate: effectiveVat(rates),
              basis: vatBasisOf(effectiveVat(rates)),
              amount: result.vat,
            }}
          />
          {result.contractPrice !== result.contractRaw && (
            <Total
              look="rounding"
              name="천원 미만 절사"
              amount={fmt(result.contractPrice - result.contractRaw)}
            />
          )}
          <Total name="[ 순공사비 합계 (도급액) ]" amount={`₩${fmt(result.contractPrice)}`} />
          <tr class="cream">
            <td class="center">관급자재비</td>
            <td>관급자관급(건축)</td>
            <td class="center">식</td>
            <td class="number">1</td>
            <td colSpan={7} />
            <td class="number">{fmt(result.govMatAmt)}</td>
            <td />
          </tr>
          <Total look="total" name="[ 총 공 사 비 ]" amount={`₩${fmt(result.grandTotal)}`} />
        </tbody>
      </table>
    </A4Sheet>
  );
}

/**
 * The same word for each group. The head therefore keys these cells by position and not by name.
 */
const AMOUNT_HEADS = GROUPS.map(() => '금액');
/**
 * For rows with a quantity of 1, where unit price and amount are the same: [300, 200] becomes
 * [300, 300, 200, 200].
 */
const twice = (values: readonly number[]) => values.flatMap((value) => [value, value]);
/**
 * For sums, which have no unit price: [300, 200] becomes ['', 300, '', 200]. The empty string
 * matters, as it is printed unformatted and keeps the amounts in their columns.
 */
const onlyAmounts = (values: readonly number[]) => values.flatMap((value) => ['', value]);

/**
 * Lists the sections of every type, even those without items. The first and last rows show the
 * direct costs taken from the result; they are not added up from the rows between. A section's
 * type is used as the class of its row, so the stylesheet has to know the names of the types.
 */
function Summary({ result }: Pick<Props, 'result'>) {
  // In the order of the groups in the head: material, labour, expenses, total. The section rows
  // below keep to the same order.
  const direct = [result.directMat, result.directLab, result.directExp, result.directTotal];
  return (
    <A4Sheet>
      <h2>공 종 별 집 계 표</h2>
      <table>
        <Head quantity="수량" amounts={AMOUNT_HEADS} />
        <tbody>
          <tr class="cream">
            <td colSpan={2}>0101 ▣ 건축공사 (순공사 직접비)</td>
            <td />
            <td class="number">1</td>
            <Amounts values={twice(direct)} />
            <td />
          </tr>
          {result.sectionSummaries.map(({ sec, sMat, sLab, sExp, sTot }, index) => (
            <tr key={index} class={typeOf(sec)}>
              <td colSpan={2}>
                {sec.code} {sec.name}
              </td>
              <td />
              <td class="number">1</td>
              <Amounts values={twice([sMat, sLab, sExp, sTot])} />
              <td />
            </tr>
          ))}
          <tr class="total">
            <td colSpan={4} class="center">
              [ 순공사 직접비 합계 ]
            </td>
            <Amounts values={onlyAmounts(direct)} />
            <td />
          </tr>
        </tbody>
      </table>
    </A4Sheet>
  );
}

/**
 * One section of the bill: its heading, a row for each item, and its sum as the ending. All the
 * sections share one table, so each row has to fill the thirteen columns of the common head; an
 * item row does so with 4 + 8 + 1.
 */
const SectionRows = ({ summary }: { summary: BoqSectionSummary }) => {
  const { sec, itemCalcs, sMat, sLab, sExp, sTot } = summary;
  // Normal and safety sections share the cream heading. Other types use their own name as the
  // class, as in the summary.
  const type = typeOf(sec);
  return (
    <RowsWithEnding
      heading={
        <tr class={type === 'normal' || type === 'safety' ? 'cream' : type}>
          <td colSpan={13}>
            <b>
              {sec.code} {sec.name}
            </b>
          </td>
        </tr>
      }
      rows={itemCalcs.map(({ mAmt, lAmt, eAmt, tUnit, tAmt }, index) => {
        // Item and calculation are joined by index, so both lists must have the same length and
        // order. The unit prices come from the item, the amounts and the total unit price from the
        // calculation.
        const item = sec.items[index]!;
        return (
          <tr key={index}>
            <td>{item.name}</td>
            <td>{item.spec}</td>
            <td class="center">{item.unit}</td>
            <td class="number">{fmtDec(item.qty)}</td>
            <Amounts values={[item.matUnit, mAmt, item.labUnit, lAmt, item.expUnit, eAmt, tUnit, tAmt]} />
            <td />
          </tr>
        );
      })}
    >
      <tr class="subtotal">
        <td colSpan={4} class="center">
          [ 합 계 ] {sec.name}
        </td>
        <Amounts values={onlyAmounts([sMat, sLab, sExp, sTot])} />
        <td />
      </tr>
    </RowsWithEnding>
  );
};

/**
 * Sections without items are left out here, though the summary still lists them; otherwise each
 * would print a heading and a sum with nothing between.
 */
const Bill = ({ result }: Pick<Props, 'result'>) => (
  <A4Sheet>
    <h2>공 종 별 내 역 서</h2>
    <table>
      <Head quantity="수량" amounts={AMOUNT_HEADS} />
      {result.sectionSummaries
        .filter(({ itemCalcs }) => itemCalcs.length > 0)
        .map((summary, index) => (
          <SectionRows key={index} summary={summary} />
        ))}
    </table>
  </A4Sheet>
);

export const StatementSet = (props: Props) => (
  <>
    <Cover {...props} />
    <CostStatement {...props} />
    <Summary {...props} />
    <Bill {...props} />
  </>
);
