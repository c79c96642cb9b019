/** The simple quote for a private customer: the ordinary work, and every indirect cost in one line. */
import { A4Sheet, RowsWithEnding } from '../../ui/document/html';
import { type BoqCostResult, typeOf } from '../model/engine';
import { fmt, fmtDec } from '../model/numbers';
import { projectTitle } from '../model/projects';
import { companyOf } from '../model/texts';
import type { BoqProject } from '../model/types';

/**
 * Seven columns, matched by the seven widths further down (5+29+18+7+11+13+17 = 100%). The section
 * headings (1+5+1) and the closing rows (6+1) have to span the same seven. The names serve as keys
 * too, so no two may be alike.
 */
const HEADS = ['No', '공종 / 항목', '규격', '단위', '수량', '단가', '금액'];

export function CivilianQuote({ project, result }: { project: BoqProject; result: BoqCostResult }) {
  const { directTotal, sub3, vat, contractRaw, contractPrice } = result;
  // Only sections of type normal are listed with their items. The numbers printed beside them
  // count after this filter, so they run 1, 2, 3 even where a section of another type stood
  // between.
  const sections = result.sectionSummaries.filter(({ sec }) => typeOf(sec) === 'normal');
  // The second amount is a difference, so the first two rows add up to the third: 10,000,000
  // direct and a sub3 of 13,000,000 leave 3,000,000. The rounding row appears only if rounding
  // changed the sum; 14,300,450 brought to 14,300,000 gives -450. The names are row keys and must
  // differ.
  const sums: [name: string, amount: string, look?: string][] = [
    ['직접공사비 소계', fmt(directTotal), 'subtotal'],
    ['간접비 · 제경비 · 일반관리비 · 이윤 (폐기물/부산물 포함)', fmt(sub3 - directTotal)],
    ['공급가액 합계', fmt(sub3), 'subtotal'],
    ['부가가치세 (10%)', fmt(vat)],
    ...(contractPrice === contractRaw
      ? []
      : [['천원 미만 절사', fmt(contractPrice - contractRaw)] as [string, string]]),
    ['총 견적금액 (VAT 포함)', `₩${fmt(contractPrice)}`, 'total large'],
  ];
  // Built once and placed once: after the rows of the last section, or in a body of its own when
  // there is no normal section, so that the sums are printed even then.
  const closing = sums.map(([name, amount, look]) => (
    <tr key={name} class={look}>
      <td colSpan={6} class="center">
        {name}
      </td>
      <td class="number">{amount}</td>
    </tr>
  ));
  return (
    <A4Sheet class="civilian">
      <h1>견 적 서</h1>
      <div class="parties">
        <div>
          <p>
            수 신: <b>{project.client || '고객'}</b> 귀하
          </p>
          <p>공사명: {projectTitle(project)}</p>
          <p>견적일: {project.date}</p>
        </div>
        <div>
          <p>
            <b>{companyOf(project)}</b>
          </p>
          <p>{project.address}</p>
          <p>{project.tel}</p>
        </div>
      </div>
      <div class="band">
        <span>합계 금액 (부가세 포함)</span>
        <b>
          {result.koreanContract} (₩{fmt(contractPrice)})
        </b>
      </div>
      <table>
        <colgroup>
          {[5, 29, 18, 7, 11, 13, 17].map((width, index) => (
            <col key={index} style={{ width: `${width}%` }} />
          ))}
        </colgroup>
        <thead>
          <tr>
            {HEADS.map((name) => (
              <th key={name}>{name}</th>
            ))}
          </tr>
        </thead>
        {sections.map(({ sec, sTot, itemCalcs }, position) => (
          <RowsWithEnding
            key={position}
            heading={
              <tr class="cream">
                <td class="center">{position + 1}</td>
                <td colSpan={5}>
                  <b>{sec.name}</b>
                </td>
                <td class="number">
                  <b>{fmt(sTot)}</b>
                </td>
              </tr>
            }
            rows={itemCalcs.map(({ tUnit, tAmt }, index) => {
              // The calculations and the section's items run in parallel, and the index alone
              // joins them. Sorting or filtering one list without the other would put amounts
              // beside the wrong item.
              const { name, spec, unit, qty } = sec.items[index]!;
              return (
                <tr key={index}>
                  <td />
                  <td>{name}</td>
                  <td>{spec}</td>
                  <td class="center">{unit}</td>
                  <td class="number">{fmtDec(qty)}</td>
                  <td class="number">{fmt(tUnit)}</td>
                  <td class="number">{fmt(tAmt)}</td>
                </tr>
              );
            })}
          >
            {position === sections.length - 1 && closing}
          </RowsWithEnding>
        ))}
        {!sections.length && <tbody>{closing}</tbody>}
      </table>
    </A4Sheet>
  );
}
