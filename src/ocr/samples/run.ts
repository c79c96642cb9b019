/*
 * Runs three demos that need no real paper: a purchase statement, a sales slip and a payment
 * notice. Each command starts with begin, takes its sample, draws it as a picture and writes the
 * matching raw text by hand. Picture, text and ready-made fields then go through show into the
 * studio, so no recognition takes place and the fields never depend on what was drawn. The sales
 * and notice samples rotate through counters kept at module level, while the purchase sample stays
 * the same.
 */
import { toGiroCategory } from '../../books/documents/giro-categories';
import { command } from '../../core/command';
import { state } from '../../core/state';
import { showToast } from '../../core/toast';
import { addDays, today } from '../../core/values/dates';
import { formatAmount } from '../../core/values/money';
import { emptyDocument, type OcrParsedDocument } from '../reading/document';
import { endScan } from '../scan';
import { applyParsedOcrObjectToUI, setOcrDocMode } from '../studio/fill';
import { clearOcrExtractedFieldsOnly, ocrDraft, studio } from '../studio/state';
import { NOTICES, PURCHASE, SALES } from './documents';
import { drawPaper } from './drawing';

/**
 * Used for quantities as well as for sums of money.
 */
const won = formatAmount;

/** Shows the sample as if an engine had read its picture. */
function show(image: string, rawText: string[], doc: Partial<OcrParsedDocument>): void {
  // The attachment id is emptied along with the change of picture, so that the drawn page isn't
  // paired with the id of an earlier attachment.
  studio.patch({ image, attachmentId: '' });
  // Lines left empty, such as the vehicle line of a notice without a vehicle, are dropped before
  // joining.
  ocrDraft.set({ rawText: rawText.filter(Boolean).join('\n') }, 'document');
  // A sample gives only the fields it knows, and emptyDocument supplies the rest. The spread order
  // matters: a key present in doc wins even when its value is undefined. namesKind is true for the
  // sales slip and the notice, which carry a docCategory, and false for the purchase.
  applyParsedOcrObjectToUI({ ...emptyDocument(), ...doc }, { namesKind: Boolean(doc.docCategory) });
}

/**
 * Has to come before show in each command, since clearing afterwards would hit the sample that was
 * just filled in.
 */
function begin(): void {
  endScan();
  clearOcrExtractedFieldsOnly();
}

function drawStatement(date: string): string {
  const { number, vendorName, stamp, bizNumber, ceoName, phone, bizType, address, items } = PURCHASE;
  return drawPaper(760, 500, '#fdfdfb', (paper) => {
    const ink = { size: 13.5 };
    const bold = { size: 13.5, bold: true };
    const head = { size: 13, bold: true, color: '#ffffff' };
    paper.box(18, 18, 724, 464, { line: '#1e3a8a', thick: 3 });
    paper.text(380, 62, '거  래  명  세  서 (공급받는자 보관용)', {
      size: 26,
      bold: true,
      color: '#1e3a8a',
      centred: true,
    });
    paper.text(38, 96, `거래일자: ${date}`, { bold: true });
    paper.text(540, 96, `명세번호: ${number}`, { bold: true });
    paper.box(36, 110, 688, 98, { line: '#94a3b8', thick: 1.2 });
    paper.box(37, 111, 90, 96, { fill: '#dbeafe' });
    paper.text(54, 152, '공 급 자', { bold: true, color: '#1e3a8a' });
    paper.text(54, 174, '(매입처)', { bold: true, color: '#1e3a8a' });
    paper.text(142, 136, `상호(법인명): ${vendorName}`, { size: 15, bold: true });
    paper.text(445, 136, `사업자등록번호: ${bizNumber}`, { size: 15, bold: true });
    paper.text(142, 164, `대표자: ${ceoName}          연락처: ${phone}`, ink);
    paper.text(445, 164, `업태/종목: ${bizType}`, ink);
    paper.text(142, 192, `사업장주소: ${address}`, ink);
    paper.box(36, 222, 688, 32, { fill: '#334155' });
    const columns: [number, string][] = [
      [48, 'No'],
      [95, '품목명 (자재·외주 내역)'],
      [370, '규격'],
      [475, '수량'],
      [545, '단가(원)'],
      [632, '공급가액(원)'],
    ];
    for (const [x, title] of columns) paper.text(x, 243, title, head);
    for (const [at, { name, spec, qty, unitPrice }] of items.entries()) {
      // Rows are 36 high and start right below the header, so three of them end at 254 + 108 =
      // 362. The box of sums is fixed at 382, and a fourth row would run into it.
      const top = 254 + at * 36;
      paper.box(36, top, 688, 36, { line: '#cbd5e1' });
      paper.text(50, top + 23, String(at + 1), ink);
      paper.text(95, top + 23, name, bold);
      paper.text(365, top + 23, spec, { size: 13 });
      paper.text(482, top + 23, won(qty), ink);
      paper.text(550, top + 23, won(unitPrice), ink);
      paper.text(638, top + 23, won(qty * unitPrice), bold);
    }
    paper.box(36, 382, 688, 56, { fill: '#fef9c3', line: '#f59e0b', thick: 1.5 });
    paper.text(56, 416, `공급가액: ${won(PURCHASE.supplyAmount)}원`, { size: 14.5, bold: true });
    paper.text(265, 416, `부가세(10%): ${won(PURCHASE.vatAmount)}원`, { size: 14.5, bold: true });
    paper.text(445, 417, `총 합계금액(VAT포함): ₩ ${won(PURCHASE.totalAmount)}원`, {
      size: 15.5,
      bold: true,
      color: '#991b1b',
    });
    // The stamp is drawn last so that its ring and words lie on top of the supplier's box.
    paper.circle(680, 160, 22, '#dc2626');
    paper.text(658, 158, stamp, { size: 11, bold: true, color: '#dc2626' });
    paper.text(658, 172, '직인생략', { size: 11, bold: true, color: '#dc2626' });
  });
}

export const runSampleOcrReceiptDemo = command('runSampleOcrReceiptDemo', () => {
  begin();
  // The purchase mode is set here because the document passed to show names no category itself.
  setOcrDocMode('purchase', 'opener');
  // Only this sample follows the date selected in the app; the other two use today's.
  const date = state.selectedDate || today();
  // Takes out number and stamp, which belong to the picture and the text, so that party holds
  // nothing but document fields, the three sums among them.
  const { number, stamp: _, items, ...party } = PURCHASE;
  const rows = items.map(
    ({ name, spec, qty, unitPrice }, at) =>
      `${at + 1}. ${name} [${spec}] ${won(qty)} × ${won(unitPrice)} = ${won(qty * unitPrice)}`,
  );
  const text = [
    `거래명세서 (${number})`,
    `거래일자: ${date}`,
    `상호(법인명): ${party.vendorName}`,
    `사업자등록번호: ${party.bizNumber}`,
    `대표자: ${party.ceoName} / 연락처: ${party.phone}`,
    `업태/종목: ${party.bizType}`,
    `주소: ${party.address}`,
    ...rows,
    `공급가액: ${won(party.supplyAmount)}원 / 부가세: ${won(party.vatAmount)}원 / 합계금액: ${won(party.totalAmount)}원`,
  ];
  // The explicit undefined replaces whatever category emptyDocument holds and makes namesKind
  // false in show.
  show(drawStatement(date), text, { ...party, items, date, docCategory: undefined });
  showToast(
    '🧪 샘플 거래명세서가 1초 만에 자동 판독되었습니다! 하단 버튼으로 장부/일정 반영을 체험해 보세요.',
    'success',
  );
});

function drawSlip(
  { code, customerName, summary, slipNo, items, ...sums }: (typeof SALES)[number],
  date: string,
) {
  return drawPaper(780, 460, '#f8fafc', (paper) => {
    const bold = { size: 14.5, bold: true };
    const head = { size: 13, bold: true, color: '#ffffff' };
    const ink = { size: 13 };
    paper.box(14, 14, 752, 432, { line: '#0ea5e9', thick: 3 });
    paper.box(14, 14, 752, 52, { fill: '#0f172a' });
    paper.text(32, 47, `💰 전산 출고·매출전표 캡처 샘플 (전표번호: ${slipNo})`, {
      size: 20,
      bold: true,
      color: '#7dd3fc',
    });
    paper.box(28, 80, 724, 132, { fill: '#ffffff', line: '#94a3b8' });
    paper.text(44, 110, `거래일자: ${date}   |   장부명: ${code}  ${customerName}`, bold);
    paper.text(44, 140, '거래구분: 출고          |   결제장부: 110 외상매출 (외상매출·미수금)', {
      ...bold,
      color: '#1d4ed8',
    });
    paper.text(44, 170, `적    요: ${summary}`, { ...bold, color: '#475569' });
    paper.text(
      44,
      198,
      `공급가액: ${won(sums.supplyAmount)}원   /   부가세: ${won(sums.vatAmount)}원   /   합계: ${won(sums.totalAmount)}원`,
      { size: 16, bold: true, color: '#dc2626' },
    );
    paper.box(28, 226, 724, 32, { fill: '#334155' });
    const columns: [number, string][] = [
      [48, '품목명'],
      [360, '규격'],
      [485, '수량'],
      [565, '단가'],
      [665, '공급가액'],
    ];
    for (const [x, title] of columns) paper.text(x, 247, title, head);
    for (const [at, { name, spec, qty, unitPrice }] of items.entries()) {
      // Four rows of 40 end at 258 + 160 = 418, inside the frame that closes at 446. A fifth would
      // reach 458 and cross it.
      const top = 258 + at * 40;
      paper.box(28, top, 724, 40, { fill: at % 2 ? '#f0fdf4' : '#ffffff', line: '#cbd5e1' });
      paper.text(42, top + 25, name, ink);
      paper.text(355, top + 25, spec || '-', ink);
      paper.text(492, top + 25, won(qty), ink);
      paper.text(555, top + 25, won(unitPrice), ink);
      paper.text(660, top + 25, won(qty * unitPrice), ink);
    }
  });
}

/**
 * Hands out the samples one after another and starts again at the end: with two slips the indexes
 * go 0, 1, 0. The counter lives in the closure, so every list has its own and a page reload starts
 * it anew. The list must not be empty, as the remainder by zero would give no valid index.
 */
const inTurn = <T>(samples: readonly T[]) => {
  let next = 0;
  return () => samples[next++ % samples.length]!;
};

const nextSale = inTurn(SALES);

export const runSampleOcrSalesDemo = command('runSampleOcrSalesDemo', () => {
  begin();
  const sale = nextSale();
  const date = today();
  const { code, customerName, summary, supplyAmount, vatAmount, totalAmount, items } = sale;
  const text = [
    `거래일자: ${date}`,
    `장부명: ${code} ${customerName}`,
    '거래구분: 출고 / 결제장부: 110 외상매출',
    `적요: ${summary}`,
    `공급가액: ${won(supplyAmount)} / 부가세: ${won(vatAmount)} / 합계: ${won(totalAmount)}`,
  ];
  // The items reach the studio only through these fields; the raw text above has no line for them.
  // 'unpaid' agrees with the credit sale that the slip prints.
  show(drawSlip(sale, date), text, {
    docCategory: 'sales',
    vendorName: customerName,
    date,
    supplyAmount,
    vatAmount,
    totalAmount,
    payStatusHint: 'unpaid',
    rawSummary: summary,
    items,
  });
  showToast(
    `💰 [${customerName}] 출고·외상매출 전표 샘플이 자동 분류되었습니다! [💰 매출처 원장]에 매입자료와 100% 분리 저장됩니다.`,
    'success',
  );
});

function drawNotice(notice: (typeof NOTICES)[number], date: string, dueDate: string): string {
  const { color, badge, title, vendorName, electronicPayNo, virtualAccount, vehicleNo, memo } = notice;
  return drawPaper(760, 470, '#ffffff', (paper) => {
    const bold = { size: 15, bold: true };
    paper.box(16, 16, 728, 438, { line: color, thick: 3 });
    paper.box(16, 16, 728, 56, { fill: color });
    paper.text(34, 52, `🏛️ ${title}`, { size: 21, bold: true, color: '#ffffff' });
    paper.text(640, 51, badge, { bold: true, color: '#ffffff' });
    paper.text(36, 106, `청구기관(상호): ${vendorName}`, { size: 17, bold: true });
    paper.text(520, 106, `고지일자: ${date}`);
    paper.box(34, 126, 692, 150, { fill: '#f8fafc', line: '#cbd5e1' });
    // Filtering before the positions are worked out closes the gap of a missing vehicle: the memo
    // then moves up from 254 to 222. Four lines are the most that fit, since the box ends at 276.
    const lines = [
      `• 전자납부번호: ${electronicPayNo}`,
      `• 입금전용 가상계좌: ${virtualAccount}`,
      vehicleNo && `• 대상 차량번호: ${vehicleNo}`,
      `• 고지내역: ${memo}`,
    ].filter(Boolean);
    for (const [at, line] of lines.entries()) paper.text(52, 158 + at * 32, line, bold);
    // The two digits added to the hex colour are its opacity, 14 in hex or 20 of 255, which leaves
    // a tint of about 8% behind the sums.
    paper.box(34, 296, 692, 136, { fill: `${color}14`, line: color, thick: 1.5 });
    paper.text(52, 330, `⏰ 납부기한(납기내): ${dueDate}`, { size: 17, bold: true });
    paper.text(52, 374, `납기내 납부할 금액: ₩ ${won(notice.amount)}원`, {
      size: 25,
      bold: true,
      color: '#dc2626',
    });
    // The notice of 32,000 that rises to 40,000 gets this line; the toll of 14,600 both before and
    // after the due date doesn't. The raw text names both sums in either case.
    if (notice.afterDueAmount > notice.amount)
      paper.text(52, 410, `(납기후 금액: ₩ ${won(notice.afterDueAmount)}원)`, bold);
  });
}

const nextNotice = inTurn(NOTICES);

export const runSampleOcrGiroDemo = command('runSampleOcrGiroDemo', () => {
  begin();
  const notice = nextNotice();
  const { title, vendorName, vehicleNo, electronicPayNo, virtualAccount, amount, afterDueAmount, memo } =
    notice;
  const [date, dueDate] = [today(), addDays(today(), 7)];
  const text = [
    title,
    `청구기관: ${vendorName}`,
    `고지일자: ${date} / 납부기한: ${dueDate}`,
    `전자납부번호: ${electronicPayNo}`,
    `가상계좌: ${virtualAccount}`,
    vehicleNo && `차량번호: ${vehicleNo}`,
    `고지내역: ${memo}`,
    `납기내 금액: ${won(amount)}원 / 납기후 금액: ${won(afterDueAmount)}원`,
  ];
  // Supply and total both carry the amount due, the same form normalizeAiVisionResult gives a
  // giro. The single row of quantity 1 at that price keeps the row sum equal to the total.
  show(drawNotice(notice, date, dueDate), text, {
    docCategory: 'giro',
    giroCategory: toGiroCategory(notice.giroCategory),
    vendorName,
    date,
    dueDate,
    totalAmount: amount,
    supplyAmount: amount,
    afterDueAmount,
    electronicPayNo,
    virtualAccount,
    vehicleNo,
    rawSummary: memo,
    items: [{ name: memo, spec: vehicleNo || '고지분', qty: 1, unitPrice: amount }],
  });
  showToast(
    `🏛️ [${vendorName}] 지로 샘플이 자동 판별되었습니다! (매입자료와 100% 분리되어 지로 센터에 등록됩니다)`,
    'success',
  );
});
