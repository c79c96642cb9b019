/** The three calculators' fields, and the way of their results into a quote. */

import { priceInQuote } from '../../books/documents/supply-price';
import { isFilledItem, newQuoteItem } from '../../books/quotes/rows';
import { canViewEvent } from '../../books/visibility';
import { command } from '../../core/command';
import { findRow } from '../../core/data/rows';
import { showToast } from '../../core/toast';
import { holds } from '../../core/user/desk';
import { today } from '../../core/values/dates';
import { inBrackets } from '../../core/values/text';
import { studioDraft } from '../../quotes/studio/draft';
import { hasUnsavedText } from '../../quotes/studio/form-of';
import { openQuoteStatementManagerModal, resetQsmStudio } from '../../quotes/studio/open';
import { mayUseStudio } from '../../quotes/studio/rights';
import { setStudioItems } from '../../quotes/studio/rows';
import { closeStudioWorkspaceModals, setActiveStudioMenu } from '../../shell/navigation';
import { askWhichWay, closeModal, observable, showModal } from '../../ui';
import { createDraft } from '../../ui/forms/draft';
import { openQuoteOf } from '../job-quote';
import { isPermitFormEmpty, permitForm } from '../permits/register';
import { calculateBanner, calculateBoards, calculateLedSign } from './formulas';

export const CALCULATOR_MODAL = 'sign-calc-permit-modal';

/** Won per square metre. A chosen finish fills in its prices. */
export const FINISHES = {
  banner_heat: { label: '현수막 열재단', cost: 3500, sell: 12_000 },
  banner_wood: { label: '현수막 각목 마감', cost: 4500, sell: 14_000 },
  banner_eyelet: { label: '현수막 아일렛 마감', cost: 4500, sell: 14_000 },
  sol_sheet: { label: '솔벤트 시트 출력', cost: 6500, sell: 22_000 },
  sol_install: { label: '솔벤트 시트 출력 + 시공', cost: 9000, sell: 38_000 },
  pet_banner: { label: 'PET 배너', cost: 8000, sell: 30_000 },
} as const;
export type Finish = keyof typeof FINISHES;

export const BOARDS = [
  { value: '1220x2440', label: '4×8 (1,220 × 2,440mm)' },
  { value: '910x1820', label: '3×6 (910 × 1,820mm)' },
  { value: '1000x2000', label: '1,000 × 2,000mm' },
  { value: '1220x3050', label: '4×10 (1,220 × 3,050mm)' },
];

export const calcForm = createDraft({
  finish: 'banner_heat' as Finish,
  banW: 5000,
  banH: 900,
  banQty: 1,
  banCost: FINISHES.banner_heat.cost as number,
  banSell: FINISHES.banner_heat.sell as number,
  ledCharH: 450,
  ledChars: 5,
  ledCharPrice: 60_000,
  ledFrameW: 3000,
  ledFrameH: 600,
  ledInstall: 250_000,
  shW: 600,
  shH: 400,
  shQty: 10,
  shPrice: 30_000,
  shBoard: BOARDS[0]!.value,
});

/** All three results for what stands in the fields. */
export const recalcAllSignCalculators = command('recalcAllSignCalculators', () => {
  const form = calcForm.get();
  return {
    banner: calculateBanner({
      name: FINISHES[form.finish].label,
      w: form.banW,
      h: form.banH,
      qty: form.banQty,
      costPerSqm: form.banCost,
      sellPerSqm: form.banSell,
    }),
    led: calculateLedSign({
      characterHeight: form.ledCharH,
      characters: form.ledChars,
      pricePerCharacter: form.ledCharPrice,
      frameW: form.ledFrameW,
      frameH: form.ledFrameH,
      installation: form.ledInstall,
    }),
    sheet: calculateBoards({
      w: form.shW,
      h: form.shH,
      qty: form.shQty,
      boardPrice: form.shPrice,
      board: form.shBoard,
    }),
  };
});
export type CalcKind = keyof ReturnType<typeof recalcAllSignCalculators>;

export const onScBannerPresetChange = command(
  'onScBannerPresetChange',
  (finish: Finish = calcForm.get().finish): void => {
    const { cost, sell } = FINISHES[finish];
    calcForm.set({
      finish,
      banCost: cost,
      banSell: sell,
      ...(finish === 'pet_banner' && { banW: 600, banH: 1800 }),
    });
  },
);

// --- The window ---

export type CalculatorTab = 'calc' | 'permit';
export const shownTab = observable<CalculatorTab>('calc');

export const switchSignCalcPermitTab = command('switchSignCalcPermitTab', (tab: CalculatorTab) =>
  shownTab.set(tab),
);

/** The job that the sizes were measured for, whose quote takes the result. */
const measuredJob = observable('');
holds([calcForm.keep, shownTab.keep, measuredJob.keep], { storedAs: 'calculator' });

export const openSignCalcPermitModal = command(
  'openSignCalcPermitModal',
  (tab: CalculatorTab = 'calc', size?: { w: number; h: number }, eventId: string = ''): void => {
    measuredJob.set(eventId);
    if (document.body.dataset['studio']) closeStudioWorkspaceModals();
    setActiveStudioMenu('sign_calc');
    if (size && size.w > 0 && size.h > 0) {
      const { w, h } = size;
      calcForm.set({ banW: w, banH: h, ledFrameW: w, ledFrameH: h, shW: w, shH: h });
    }
    // The day of the sign that was entered last isn't that of the next one.
    if (isPermitFormEmpty()) permitForm.set({ installDate: today() });
    switchSignCalcPermitTab(tab);
    showModal(CALCULATOR_MODAL);
  },
);
export const closeSignCalcPermitModal = command('closeSignCalcPermitModal', () =>
  closeModal(CALCULATOR_MODAL),
);

// --- Into a quote ---

interface QuoteRow {
  name: string;
  spec: string;
  qty: number;
  /** Without VAT: the quote shows it as its own VAT mode needs it. */
  unitPrice: number;
  /** The price stands in the quote as if the user had typed it there. */
  isAsTyped?: boolean;
  note?: string;
}

/** A stored quote may still stand in the studio from a former customer. False when the user doesn't go on. */
async function chooseQuote(): Promise<boolean> {
  const { eventId, vaultId, client, title } = studioDraft.get();
  if (!(eventId || vaultId) || hasUnsavedText()) return true;
  // A job's title names its client already.
  const name = title.includes(client) ? title : [client, title].filter(Boolean).join(' · ');
  const way = await askWhichWay({
    title: '어느 견적에 넣을까요?',
    text: `저장된 견적이 열려 있습니다: ${inBrackets(name)}.`,
    choices: { open: '이 견적에 추가', new: '새 견적에 넣기' },
  });
  if (way === 'new') resetQsmStudio();
  return way !== undefined;
}

/**
 * Into the job's quote, or the one that is open. The same work calculated again, for another quantity or price, corrects
 * its row; anything else takes the first empty row, or becomes the last one, which `added` tells the user. False when no quote
 * was chosen.
 */
export async function putIntoQuote(
  { name, spec, qty, unitPrice, isAsTyped, note }: QuoteRow,
  added: string,
  eventId = '',
): Promise<boolean> {
  const event = findRow('cal_events', eventId);
  const isOfJob = event && canViewEvent(event);
  if (!(await (isOfJob ? openQuoteOf(event) : chooseQuote()))) return false;
  if (!isOfJob) openQuoteStatementManagerModal();
  const { items, vatMode } = studioDraft.get();
  const row = isAsTyped
    ? newQuoteItem(name, qty, unitPrice, note, spec)
    : { ...newQuoteItem(name, qty, priceInQuote(unitPrice, vatMode), note, spec), supplyPrice: unitPrice };
  const same = items.findIndex((item) => item.name === name && item.spec === spec);
  const place = same < 0 ? items.findIndex((item) => !isFilledItem(item)) : same;
  const isThere = same >= 0 && JSON.stringify(items[same]) === JSON.stringify(row);
  if (!isThere) setStudioItems(place < 0 ? [...items, row] : items.with(place, row));
  if (isThere) showToast(`🧾 [${name}] 품목은 같은 수량과 단가로 이미 견적서에 있습니다.`);
  else if (same >= 0) showToast(`🧾 견적서에 있던 [${name}] 품목을 새 수량과 단가로 고쳤습니다.`, 'success');
  else showToast(added, 'success');
  return true;
}

/** A size of which one side is missing would be quoted as 0 mm. An LED sign may have no frame at all. */
function lacksSide(kind: CalcKind): boolean {
  const { banW, banH, ledFrameW, ledFrameH, shW, shH } = calcForm.get();
  const sides = { banner: [banW, banH], led: [ledFrameW, ledFrameH], sheet: [shW, shH] }[kind];
  return sides.some((side) => !side) && (kind !== 'led' || sides.some(Boolean));
}

export const pushCalcResultToQuote = command('pushCalcResultToQuote', async (kind: CalcKind) => {
  const results = recalcAllSignCalculators();
  if (!Object.hasOwn(results, kind) || !mayUseStudio(() => pushCalcResultToQuote(kind))) return;
  if (lacksSide(kind)) return showToast('📐 가로와 세로 크기(mm)를 모두 입력해 주세요.', 'warn');
  const { snapshot } = results[kind];
  closeSignCalcPermitModal();
  const added = `🧾 [${snapshot.name}] 계산 결과가 견적서 품목에 추가되었습니다!`;
  await putIntoQuote(snapshot, added, measuredJob.get());
});
