/*
 * Lets the user edit the rates of the cost statement and the texts of the cover, with the
 * resulting sums beside them. Amounts are read from the studio's computed result and never written
 * there: an input changes the active project, and the figures shown come from the calculation
 * again. Rates and fixed amounts all pass through one setter. The search for a profit rate that
 * meets a target price uses the same setter, but only after a trial calculation on a copy.
 */
import { LAST_DAY } from '../../core/values/dates';
import { Icon } from '../../ui/quiet-emoji';
import { computeProject, effectiveVat, profitRateFor } from '../model/engine';
import { fmt, won } from '../model/numbers';
import { isFixable } from '../model/overheads';
import { projectTitle } from '../model/projects';
import { companyOf, yearAndMonth } from '../model/texts';
import type { BoqProject, BoqRates, FixableLine, RateKey } from '../model/types';
import { page, toast } from '../page';
import { askText } from './dialogs';
import { Button, Check, Input, MoneyField, NumberField } from './fields';
import { changeProject, studio } from './studio';

/**
 * Each key is used twice, for the rate in the rates and for the amount in the computed result, so
 * it must exist in both. The basis is only a text for the reader: editing it changes no
 * calculation, and a changed formula in the engine needs its text changed here. The type leaves
 * out subcontractGuar, which therefore has no row.
 */
const LINES: [key: Exclude<RateKey, 'subcontractGuar'>, name: string, basis: string][] = [
  ['indirectLabor', '간접노무비', '직접노무비 × 요율'],
  ['industrialAccident', '산재보험료', '(직노+간노) × 요율'],
  ['employmentIns', '고용보험료', '(직노+간노) × 요율'],
  ['healthIns', '건강보험료', '직접노무비 × 요율'],
  ['longTermCare', '노인장기요양보험료', '건강보험료 × 요율'],
  ['pension', '국민연금보험료', '직접노무비 × 요율'],
  ['occSafety', '산업안전보건관리비', '(직재+직노) × 요율 (비교 작은값)'],
  ['envPreserve', '환경보전비', '직접공사비 × 요율'],
  ['retirement', '퇴직공제부금비', '직접노무비 × 요율 (1억 미만 공사는 요율을 0으로)'],
  ['asbestos', '석면분담금', '노무비 × 요율'],
  ['wageClaim', '임금채권부담금', '노무비 × 요율'],
  ['equipGuar', '건설기계대여대금지급보증', '직접공사비 × 요율'],
  ['otherExp', '기타경비', '(직재+노무비) × 요율'],
  ['generalAdmin', '일반관리비', '소계① × 요율'],
  ['profit', '이윤', '(소계①+일반관리비-직재) × 요율'],
  ['vat', '부가가치세', '총원가(계-3) × 요율'],
];

/**
 * Takes only the rates that change and keeps the rest: passing a profit of 5 leaves the tax and
 * all the others as they were. The rates become a new object; the old one isn't altered.
 */
const setRates = (rates: Partial<BoqRates>) =>
  changeProject((project) => {
    project.rates = { ...project.rates, ...rates };
  });

/**
 * Asks for a contract price, works out the profit rate for it, tries the rate on a copy and only
 * then stores it. Each way out before the last step leaves the project as it was.
 */
async function solveForTarget() {
  const { computed } = studio;
  const question = [
    '목표 순공사비(도급액, VAT포함)를 원 단위로 입력하세요.',
    '이윤율(%)을 자동 역산해 맞춰드립니다!',
    `(현재: ${won(computed.contractPrice)})`,
  ].join('\n');
  // The current price is filled in, so the user can start from it and change a few digits.
  const answer = await askText(question, String(computed.contractPrice));
  // A cancelled or blank answer ends without a message; text that yields no sum is reported below.
  if (!answer?.trim()) return;
  // "1800만" is a sum, too.
  const target = page.parseKoreanMoneyValue?.(answer) ?? Number(answer.replace(/\D/g, ''));
  // Catches zero as well as NaN: an answer without any digits becomes an empty string, which
  // Number turns into 0. In the plain reading, 18,000,000 loses its commas and gives 18000000.
  if (!target) return void toast('목표 금액을 숫자로 입력해 주세요. (예: 18,000,000 또는 1800만)', 'warn');
  // Reads the studio again, because the project may have changed while the question was open; the
  // result taken at the start served only for the wording.
  const profit = profitRateFor(target, studio.computed);
  // Compared with undefined and not just tested for truth, since 0 is a valid rate and has to go
  // on to the check below.
  if (profit === undefined) {
    toast('직접노무비/경비가 부족해 역산할 수 없습니다.', 'warn');
    return;
  }
  const { masterDb, activeProject } = studio;
  // A copy with its own rates, so the trial calculation can't touch the active project and a
  // refusal has nothing to undo.
  const solved = { ...activeProject, rates: { ...activeProject.rates, profit } };
  const { contractPrice } = computeProject(masterDb, solved);
  // At 0% there is no profit left to give up. If the trial gives 12,000,000 for a target of
  // 10,000,000, the target is out of reach and the old rate stays. A price at or below the target
  // is accepted.
  if (profit === 0 && contractPrice > target) {
    const lowest = `이윤율을 0%로 낮춰도 도급금액이 ${won(contractPrice)}으로 목표 금액보다 높습니다.`;
    toast(`${lowest} 이윤율은 그대로 두었습니다.`, 'warn');
    return;
  }
  setRates({ profit });
  toast(`🎯 목표 금액에 맞춰 이윤율을 ${profit}%로 자동 역산했습니다!`, 'success');
}

/** The computed amount, or the field for the fixed one. */
function Amount({ line, name, amount }: { line: FixableLine | undefined; name: string; amount: number }) {
  const { rates } = studio.computed;
  // The names of the settings are put together from the line: safetyPlan gives safetyPlanFixed for
  // the switch and safetyPlanFixedVal for the sum. A line that can't be fixed comes in as
  // undefined and shows the computed amount, as does one whose switch is off.
  if (!line || !rates[`${line}Fixed`]) return <td class="nb-num nb-strong">{fmt(amount)}</td>;
  return (
    <td>
      <MoneyField
        label={`${name} 고정 금액`}
        value={rates[`${line}FixedVal`]}
        onChange={(value) => setRates({ [`${line}FixedVal`]: value })}
      />
    </td>
  );
}

/**
 * Changes the switch alone. The fixed sum is a separate setting that this leaves as it is. A
 * switch that was never set counts as off.
 */
const FixedSwitch = ({ line }: { line: FixableLine }) => (
  <Check
    value={Boolean(studio.computed.rates[`${line}Fixed`])}
    onChange={(isFixed) => setRates({ [`${line}Fixed`]: isFixed })}
  >
    고정
  </Check>
);

function Statement() {
  const { computed } = studio;
  // The rates come from the computed result, so inputs and amounts belong to the same calculation.
  // An empty or zero tax rate gets a note with the rate that is really applied, as the field alone
  // would not explain the tax beside it.
  const { rates } = computed;
  return (
    <section class="nb-panel nb-main-panel">
      <header>
        <h3>
          <Icon emoji="🧮" /> 공사원가계산서 (법정 요율 · 금액고정 실시간 계산)
        </h3>
        <span class="nb-spacer" />
        <Check
          value={rates.roundDownThousand}
          onChange={(roundDownThousand) => setRates({ roundDownThousand })}
        >
          천원미만 절사
        </Check>
        <Button onClick={solveForTarget}>🎯 목표 도급금액 역산</Button>
      </header>
      <div class="nb-table">
        <table style={{ minWidth: '540px' }}>
          <thead>
            <tr>
              <th style={{ width: '27%' }}>비목</th>
              <th>산출기준</th>
              <th class="nb-num" style={{ width: '84px' }}>
                요율(%)
              </th>
              <th style={{ width: '72px' }}>금액고정</th>
              <th class="nb-num" style={{ width: '132px' }}>
                산출금액
              </th>
            </tr>
          </thead>
          <tbody>
            <tr>
              <td>
                <b>직접공사비 합계</b>
              </td>
              <td class="nb-wrap">
                재 {fmt(computed.directMat)} / 노 {fmt(computed.directLab)} / 경 {fmt(computed.directExp)}
              </td>
              <td class="nb-num">-</td>
              <td />
              <td class="nb-num nb-strong">{fmt(computed.directTotal)}</td>
            </tr>
            {LINES.map(([key, name, basis]) => (
              <tr key={key}>
                <td>{name}</td>
                <td>
                  {basis}
                  {key === 'vat' && !Number(rates.vat) && ` (${effectiveVat(rates)}% 적용)`}
                </td>
                <td>
                  <NumberField
                    label={`${name} 요율`}
                    value={rates[key]}
                    onChange={(rate) => setRates({ [key]: rate })}
                  />
                </td>
                <td>{isFixable(key) && <FixedSwitch line={key} />}</td>
                <Amount line={isFixable(key) ? key : undefined} name={name} amount={computed[key]} />
              </tr>
            ))}
            <tr>
              <td>안전관리비 (계획서)</td>
              <td>공종별집계표 또는 고정</td>
              <td class="nb-num">-</td>
              <td>
                <FixedSwitch line="safetyPlan" />
              </td>
              <Amount line="safetyPlan" name="안전관리비" amount={computed.safetyPlan} />
            </tr>
            <tr>
              <td>건설폐기물 / 작업부산물</td>
              <td>공종별집계표 자동연동</td>
              <td class="nb-num">-</td>
              <td />
              <td class="nb-num nb-strong">{fmt(computed.wasteAmt + computed.byproductAmt)}</td>
            </tr>
          </tbody>
          <tfoot>
            <tr>
              <td colSpan={4}>순공사비 합계 (도급액 · VAT포함)</td>
              <td class="nb-num">{won(computed.contractPrice)}</td>
            </tr>
            <tr>
              <td colSpan={4}>관급자재비 (공종별집계표)</td>
              <td class="nb-num">{won(computed.govMatAmt)}</td>
            </tr>
            <tr>
              <td colSpan={4}>[ 총 공 사 비 ]</td>
              <td class="nb-num">{won(computed.grandTotal)}</td>
            </tr>
          </tfoot>
        </table>
      </div>
    </section>
  );
}

/**
 * The cover texts that can be edited here. Each must be a text property of the project, as the
 * setter below assigns whatever was typed.
 */
type CoverField = 'docType' | 'date' | 'companyName' | 'ceoName' | 'address' | 'tel';

/**
 * The fallback is only shown in an empty field; it isn't stored in the project until the user
 * changes the field.
 */
const COVER: [field: CoverField, label: string, fallback?: string][] = [
  ['docType', '문서 제목', '착공내역서'],
  ['date', '작성일자'],
  ['companyName', '상호'],
  ['ceoName', '대표자'],
  ['address', '주소'],
  ['tel', '전화번호'],
];
const WIDE: readonly CoverField[] = ['address', 'tel'];

/**
 * The company field shows the name that companyOf finds, but typing writes to the project's own
 * companyName. The preview reads the same project and result as the form, so edits and new sums
 * appear in it; client and project title are shown there without a field of their own.
 */
function Cover() {
  const { activeProject: project, computed } = studio;
  // Called once for each field to make its handler. The handler writes to the project that
  // changeProject passes in, not to the one read when the form was drawn.
  const setField = (field: CoverField) => (text: string) =>
    changeProject((each: BoqProject) => {
      each[field] = text;
    });
  return (
    <section class="nb-panel nb-cover-panel">
      <h3>
        <Icon emoji="📄" /> 표지 정보 & 실시간 미리보기
      </h3>
      <div class="nb-form">
        {COVER.map(([field, label, fallback = '']) => (
          <div key={field} class={WIDE.includes(field) ? 'nb-field nb-wide' : 'nb-field'}>
            <span>{label}</span>
            <Input
              label={label}
              type={field === 'date' ? 'date' : 'text'}
              max={field === 'date' ? LAST_DAY : undefined}
              value={(field === 'companyName' ? companyOf(project) : project[field]) || fallback}
              onChange={setField(field)}
            />
          </div>
        ))}
      </div>
      <div class="nb-cover">
        <small>{yearAndMonth(project.date ?? '')}</small>
        <h2>{project.docType || '착 공 내 역 서'}</h2>
        <p>{projectTitle(project)}</p>
        <div>
          <b>{computed.koreanContract}</b>
          <span>({won(computed.contractPrice)})</span>
        </div>
        <footer>
          {companyOf(project) || '상호'} → {project.client || '발주처'} 귀하
        </footer>
      </div>
    </section>
  );
}

/**
 * Neither half is given anything: both read the studio, so a rate changed on the left also moves
 * the contract price in the cover preview on the right.
 */
export const CostTab = () => (
  <div class="nb-columns">
    <Statement />
    <Cover />
  </div>
);
